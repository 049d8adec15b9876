import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { PhotoCalendarView } from './photo-calendar-view.tsx';

export function PhotoCalendarPage({ query }: { query: URLSearchParams }) {
  return (
    <MiniAppPageBody testId="st-page">
      <PageTitleRow title="拍摄工具" />
      <PhotoCalendarView query={query} />
    </MiniAppPageBody>
  );
}
