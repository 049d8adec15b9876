/*
 * Chooses among three views: the closed notebook when there is no page, the owner's sheet for the
 * cover role, and otherwise a sheet with heading, parts, footer and page number. Both kinds of
 * sheet go through `JournalPaper`, which adds the binder holes and, given a deck, the tabs. Only
 * the place handed to it tells the tabs which one to mark.
 */
import type { ComponentChildren } from 'preact';
import { type CardPageProps, isCoverRole } from '../frame/card-page-props.ts';
import { PageFooter } from '../frame/page-footer.tsx';
import { PageHeading } from '../frame/page-heading.tsx';
import { partViews } from '../frame/page-parts.tsx';
import { ScrollColumn } from '../frame/scroll-column.tsx';
import { ClosedJournal } from './closed-journal.tsx';
import { JournalOwner } from './journal-owner.tsx';
import css from './journal-page.module.css';
import { JournalPageTabs } from './journal-page-tabs.tsx';
import { JournalBinderHoles, WashiTape } from './journal-pieces.tsx';

/** A bound notebook: its cover, and the sheets in it. */
export function JournalPage(props: CardPageProps) {
  // This comes first because everything below draws a sheet and needs a page to draw.
  if (!props.page) return <ClosedJournal card={props.card} />;
  if (isCoverRole(props)) {
    // The cover is given place 0 whatever its number is, so the tab that holds the first page is
    // marked.
    return (
      <JournalPaper {...props} place={0}>
        <JournalOwner {...props} />
      </JournalPaper>
    );
  }
  const { theme } = props.card;
  // Numbers count from 1 and places from 0: page 3 stands at place 2 but prints 3 at its foot.
  return (
    <JournalPaper {...props} place={props.number - 1}>
      <div class={css.tape}>
        <WashiTape width={86} />
      </div>
      <ScrollColumn>
        <PageHeading {...props} size={28} />
        {partViews(props)}
        <PageFooter {...props} />
      </ScrollColumn>
      <p class={css.number} style={theme.textStyle(16, { colour: theme.fadedColour })}>
        {props.number}
      </p>
    </JournalPaper>
  );
}

interface JournalPaperProps extends Pick<CardPageProps, 'deck'> {
  /** Of the page among the others, from 0. */
  readonly place: number;
  readonly children: ComponentChildren;
}

/**
 * Without a deck there is nothing to turn to, so the sheet is drawn without tabs.
 */
function JournalPaper({ deck, place, children }: JournalPaperProps) {
  return (
    <>
      <div class={css.sheet}>
        <div class={css.holes}>
          <JournalBinderHoles />
        </div>
        <div class={css.content}>{children}</div>
      </div>
      {deck && (
        <div class={css.tabs}>
          <JournalPageTabs deck={deck} place={place} />
        </div>
      )}
    </>
  );
}
