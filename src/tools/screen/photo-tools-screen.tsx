/*
 * Draws the tab bar and, below it, only the tool of the chosen tab. Tab, temperature and ratio
 * belong to one `PhotoToolsState`, the palette to a state of its own; the screen creates both, so
 * a tool's settings don't depend on its view being drawn. A tap goes through `selectTab` to the
 * `tab` signal, and the render that follows shows the other tool.
 */
import type { ComponentChildren } from 'preact';
import { useEffect } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { SegmentedChoice } from '../../ui/inputs/choices.tsx';
import { useIsSeen } from '../../ui/layers/layers.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { PaletteState } from '../palette/palette-state.ts';
import { PaletteTool } from '../palette/palette-tool.tsx';
import { loadReader, readColours } from '../palette/read-colours.ts';
import { RatioTool } from '../ratio/ratio-tool.tsx';
import { TemperatureTool } from '../temperature/temperature-tool.tsx';
import css from './photo-tools-screen.module.css';
import { PhotoToolsState, type ToolTab } from './photo-tools-state.ts';
import { ToolTabBar } from './tool-tab-bar.tsx';

export { loadReader };

/**
 * Starts without a subject, because beside the calendar the names of the three other tools are put
 * in front of it.
 */
const privacyNote =
  '全部在你的手机上计算，不上传图片、不保存到账号；常用设置只记在这台手机上。结果是通用近似值，现场以测光表和试拍为准。';

const names: Readonly<Record<ToolTab, string>> = {
  calendar: '摄影日历',
  temp: '色温',
  ratio: '光比',
  palette: '配色',
};

interface PhotoToolsScreenProps {
  /** The tab that a link asks for. */
  readonly initialTab?: string;
  /** The photo calendar, where it is one of the tools. */
  readonly calendar?: ComponentChildren;
}

/**
 * The tools for photographers: colour temperature, light ratio and palette, which work offline, and the photo
 * calendar.
 */
export function PhotoToolsScreen({ initialTab, calendar }: PhotoToolsScreenProps) {
  const app = useAppScope();
  // Only a missing calendar counts as none: `null` would still get a tab, with nothing under it.
  const withCalendar = calendar !== undefined;
  const state = useScreenState(
    () => new PhotoToolsState(app.deps.secureStorage, { initialTab, withCalendar }),
  );
  const palette = useScreenState(() => new PaletteState(app, readColours));
  const isSeen = useIsSeen();
  // Runs again whenever the screen is seen anew, since another screen with the same tools may have
  // saved other settings meanwhile.
  useEffect(() => {
    if (isSeen) void state.load();
  }, [state, isSeen]);
  const tab = state.tab.value;
  // Both kinds of tab bar take these same props.
  const tabs = {
    options: state.tabs.map((one) => [one, names[one]] as const),
    value: tab,
    // Wrapped in a function because `selectTab` needs its `this`.
    onSelect: (one: ToolTab) => state.selectTab(one),
  };
  return (
    <MiniAppPageBody testId="st-page">
      <PageTitleRow title="拍摄工具" />
      {tab !== 'calendar' && (
        <div class={css.note}>
          <NoticeBanner message={withCalendar ? `色温、光比、配色${privacyNote}` : privacyNote} />
        </div>
      )}
      <div class={css.tabs}>
        {withCalendar ? <ToolTabBar {...tabs} /> : <SegmentedChoice {...tabs} label="工具" />}
      </div>
      {tab === 'calendar' && calendar}
      {tab === 'temp' && <TemperatureTool state={state.temperature} />}
      {tab === 'ratio' && <RatioTool state={state.ratio} />}
      {tab === 'palette' && <PaletteTool state={palette} />}
    </MiniAppPageBody>
  );
}
