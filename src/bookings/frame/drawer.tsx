/*
 * Fills the side drawer and turns its taps into navigation. The back button and the sections open
 * their routes here, while a page is handed to `onPage` by its id, since it may stand for an
 * action without a route. All three close the drawer first. The entries in `top` and `bottom`
 * belong to the current section and bring their own behaviour.
 */
import type { ComponentChildren } from 'preact';
import { type OpenRouteOptions, useAppScope } from '../../app-scope.ts';
import { type IconCommands, PathIcon } from '../../ui/look/icons.tsx';
import { BookingsNoticeStrip } from '../common/notice-strip.tsx';
import css from './drawer.module.css';
import { type BookingsSection, ledgerPages, sections } from './sections.ts';

interface BookingsDrawerProps {
  readonly current: BookingsSection;
  readonly top?: ComponentChildren;
  readonly bottom?: ComponentChildren;
  readonly onClose: () => void;
  /**
   * Gets an id from `ledgerPages`, after `onClose` has been called.
   */
  readonly onPage: (id: string) => void;
}

/** What stands in the drawer: the sections, between the entries of the current one, and the pages. */
export function BookingsDrawer({ current, top, bottom, onClose, onPage }: BookingsDrawerProps) {
  const app = useAppScope();
  // Closes before it navigates, so that a screen kept beneath the new route is not left with an
  // open drawer.
  const open = (route: string, options?: OpenRouteOptions) => {
    onClose();
    app.openRoute(route, options);
  };
  return (
    <div class={css.drawer}>
      <button
        type="button"
        class={css.back}
        data-testid="bk-drawer-back"
        onClick={() => open('/mini-apps', { replace: true, keepsWork: true })}
      >
        <PathIcon commands={backIcon} size={16} strokeWidth={2} />
        更多
      </button>
      <h2 class={css.title}>排单表</h2>
      <BookingsDrawerDivider />
      {top}
      {top && <BookingsDrawerDivider />}
      {sections.map(({ key, label, icon, route }) => (
        <BookingsNavEntry
          key={key}
          icon={icon}
          label={label}
          current={key === current}
          // In the calendar the entry of the shown view is highlighted instead.
          highlighted={key === current && key !== 'calendar'}
          testId={`bk-nav-${key}`}
          onTap={() => (key === current ? onClose() : open(route))}
        />
      ))}
      <BookingsDrawerDivider />
      {bottom}
      {bottom && <hr class={css.pagesLine} />}
      {ledgerPages.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          class={css.page}
          data-testid={`bk-drawer-${id}`}
          onClick={() => {
            // Needed here because `onPage` does not close anything: the export stays on the same
            // screen, which would remain inert under the open drawer.
            onClose();
            onPage(id);
          }}
        >
          {label}
        </button>
      ))}
      <div class={css.note}>
        <BookingsNoticeStrip />
      </div>
    </div>
  );
}

const backIcon = ['p:m15 18-6-6 6-6'];

interface BookingsNavEntryProps {
  readonly icon: IconCommands;
  readonly label: string;
  readonly onTap: () => void;
  /**
   * Adds the highlight and also makes the entry bold.
   */
  readonly highlighted?: boolean;
  /**
   * Makes the entry bold without the highlight. In the calendar the section's entry has this
   * alone, which leaves the highlight to the entry of the shown view.
   */
  readonly current?: boolean;
  readonly testId?: string;
}

/** An entry of the drawer; sections add theirs with it. */
export function BookingsNavEntry({ icon, label, onTap, ...props }: BookingsNavEntryProps) {
  // Either flag is enough for the bold text and for `aria-current`; the highlight needs its own.
  const isBold = props.highlighted || props.current;
  return (
    <button
      type="button"
      class={`${css.entry} ${isBold ? css.bold : ''} ${props.highlighted ? css.highlighted : ''}`}
      aria-current={props.current || props.highlighted ? 'page' : undefined}
      data-testid={props.testId}
      onClick={onTap}
    >
      <PathIcon commands={icon} size={20} strokeWidth={1.8} />
      <span class={css.entryLabel}>{label}</span>
    </button>
  );
}

/**
 * Names a group among a section's entries. It is an h3 because the drawer's title is the h2 above
 * it.
 */
export function BookingsDrawerSectionLabel({ text }: { text: string }) {
  return <h3 class={css.sectionLabel}>{text}</h3>;
}

/**
 * Shared with the sections, so that the entries they add are parted by the same line as the
 * drawer's own.
 */
export function BookingsDrawerDivider() {
  return <hr class={css.divider} />;
}
