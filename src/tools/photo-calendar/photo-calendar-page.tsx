import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { PhotoCalendarState } from './photo-calendar-state.ts';
import { PhotoCalendarView } from './photo-calendar-view.tsx';

/** `query`: what the link that opened it names, of place, date and time. */
export function PhotoCalendarPage({ query }: { query: URLSearchParams }) {
  const app = useAppScope();
  const state = useScreenState(() => new PhotoCalendarState(app, query));
  return (
    <MiniAppPageBody testId="st-page">
      <PageTitleRow title="拍摄工具" />
      <PhotoCalendarView state={state} />
    </MiniAppPageBody>
  );
}
