import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { PhotoToolsScreen } from '../screen/photo-tools-screen.tsx';
import { PhotoCalendarState } from './photo-calendar-state.ts';
import { PhotoCalendarView } from './photo-calendar-view.tsx';

interface PhotoCalendarPageProps {
  /** The query of the link that opened the page: it may name a place, a date and a time. */
  readonly query: URLSearchParams;
  /** The tool that the link asks for. */
  readonly initialTab: string;
}

/** The tools with the photo calendar as the first of them. */
export function PhotoCalendarPage({ query, initialTab }: PhotoCalendarPageProps) {
  const app = useAppScope();
  const state = useScreenState(() => new PhotoCalendarState(app, query));
  return <PhotoToolsScreen initialTab={initialTab} calendar={<PhotoCalendarView state={state} />} />;
}
