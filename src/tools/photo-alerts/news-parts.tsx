/*
 * Holds the building blocks of the pages about alerts, from the page frame to the card of a single
 * alert. They keep no state of their own: values come in as props and taps go out through
 * callbacks. The colours of the badges come from two lookup tables, with a fallback for whatever
 * the tables don't list.
 */
import type { ComponentChildren } from 'preact';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { ChoiceGroup, type Options } from '../../ui/inputs/choices.tsx';
import { CardBox, PillTag } from '../../ui/pages/cards.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { CalendarNewsSwitch } from './calendar-news-switch.tsx';
import css from './news-parts.module.css';
import { joinPlaces, photoAlertDateRange } from './news-texts.ts';
import type { PhotoAlert } from './photo-alert.ts';

interface PhotoNewsPageProps {
  readonly children: ComponentChildren;
  readonly onClose: () => void;
  readonly onRefresh?: () => Promise<unknown>;
  /**
   * Reaches only the switch in the header. The back button calls `onClose` directly, so a page
   * with unsaved input has to ask there by itself.
   */
  readonly mayLeave?: () => Promise<boolean>;
  readonly testId: string;
}

/** The frame of all pages about photo alerts. */
export const PhotoNewsPage = ({ children, onClose, onRefresh, mayLeave, testId }: PhotoNewsPageProps) => (
  <FeaturePage title="摄影资讯" onBack={onClose} backTestId="pa-back" testId={testId}>
    <ScrollArea class={css.page} onRefresh={onRefresh}>
      <div class={css.header}>
        <h2 class={css.title}>摄影日历</h2>
        <CalendarNewsSwitch current="alerts" keyPrefix="pa-tab" mayLeave={mayLeave} />
      </div>
      {children}
    </ScrollArea>
  </FeaturePage>
);

interface PhotoNewsButtonProps {
  readonly label: string;
  /**
   * Left out while a tap must do nothing, as the list does during a load.
   */
  readonly onTap?: () => void;
  readonly outlined?: boolean;
  readonly busy?: boolean;
  readonly testId?: string;
}

export const PhotoNewsButton = ({ label, outlined, ...press }: PhotoNewsButtonProps) => (
  <Pressable {...press} class={`${css.button} ${outlined ? css.outlined : ''}`}>
    <span class={css.buttonLabel}>{label}</span>
  </Pressable>
);

/**
 * `T` covers the values of all options together, so one choice can mix texts and numbers: the
 * group filter has 'all' beside numeric codes.
 */
interface NewsChoiceProps<T extends string | number> {
  readonly options: Options<T>;
  readonly value: T;
  readonly onSelect?: (value: T) => void;
  readonly keyPrefix: string;
  readonly label: string;
}

/** A choice of one among several, as chips. */
export const PhotoNewsChips = <T extends string | number>(props: NewsChoiceProps<T>) => (
  <ChoiceGroup {...props} class={css.chips} choiceClass={css.chip} />
);

/** A choice of one among two or three, as a segmented control. */
export const PhotoNewsSegments = <T extends string | number>(props: NewsChoiceProps<T>) => (
  <ChoiceGroup {...props} class={css.track} choiceClass={css.segment} />
);

/**
 * The `undefined` in the type makes the compiler demand a fallback for other keys.
 */
const statusLooks: Readonly<Record<string, readonly [fill: string, colour: string] | undefined>> = {
  active: ['#e3f6e8', '#1e7a3a'],
  ended: ['var(--fill-quiet)', 'var(--text-secondary)'],
};
/**
 * Keyed by the group's number. An alert whose group can't be read has 0, which isn't listed and so
 * takes the fallback.
 */
const groupLooks: Readonly<Record<number, readonly [fill: string, colour: string] | undefined>> = {
  1: ['#ffeff4', '#b8305a'],
  2: ['#e9f4ff', '#1f5f9e'],
};

/** The status and the type of an alert. */
export function PhotoAlertBadges({ alert }: { alert: PhotoAlert }) {
  // A status key other than `active` and `ended` takes the violet pair; the text of the badge
  // still comes from the alert itself.
  const [statusFill, statusColour] = statusLooks[alert.statusKey] ?? ['var(--violet-fill)', 'var(--violet)'];
  const [typeFill, typeColour] = groupLooks[alert.group] ?? ['var(--fill-quiet)', 'var(--ink)'];
  return (
    <div class={css.badges}>
      <PillTag text={alert.statusName} fill={statusFill} colour={statusColour} height={22} />
      <PillTag text={alert.typeName} fill={typeFill} colour={typeColour} height={22} />
    </div>
  );
}

/**
 * An empty `imageUrl` leaves out the whole thumbnail box, so the texts take its room. `joinPlaces`
 * drops an empty city or place, so no separator stands alone.
 */
export const PhotoAlertCard = ({ alert, onTap }: { alert: PhotoAlert; onTap: () => void }) => (
  <CardBox padding={14} label={alert.title} testId={`pa-item-${alert.id}`} onTap={onTap}>
    <div class={css.alert}>
      {alert.imageUrl && (
        <div class={css.thumb}>
          <MediaImageView link={alert.imageUrl} width={72} height={72} />
        </div>
      )}
      <div class={css.told}>
        <PhotoAlertBadges alert={alert} />
        <h3 class={css.alertTitle}>{alert.title}</h3>
        <p class={css.place}>{joinPlaces(alert.cityName, alert.placeName)}</p>
        <p class={css.dates}>{photoAlertDateRange(alert)}</p>
      </div>
    </div>
  </CardBox>
);

/** Says in place of alerts why there are none, and what to do about it. */
export const PhotoNewsEmptyBox = ({ text, children }: { text: string; children?: ComponentChildren }) => (
  <div class={css.empty} data-testid="pa-empty">
    <p>{text}</p>
    {children}
  </div>
);
