import type { ComponentChildren, RefObject } from 'preact';
import { TopIconButton } from '../inputs/buttons.tsx';
import { useFoot } from '../layers/keyboard-room.tsx';
import { layers } from '../layers/layer-stack.ts';
import { usePageTitleId } from '../layers/layers.tsx';
import { icons } from '../look/icons.tsx';
import css from './page-frames.module.css';
import { ScrollArea } from './scroll-area.tsx';

interface TopBarFrameProps {
  readonly children: ComponentChildren;
  readonly testId: string;
  readonly lineTestId: string;
}

/** The frame of every top bar: 48 px below the phone's status bar, over a fine line. */
export function TopBarFrame({ children, testId, lineTestId }: TopBarFrameProps) {
  return (
    <header class={css.bar} data-testid={testId}>
      <div class={css.barContent}>{children}</div>
      <div class={css.barLine} data-testid={lineTestId} />
    </header>
  );
}

export interface FeatureTopBarProps {
  readonly title: string;
  readonly onBack: () => void;
  readonly backTestId?: string;
  /** Further buttons, at the end. */
  readonly actions?: ComponentChildren;
}

export function FeatureTopBar({ title, onBack, backTestId = 'feature-back', actions }: FeatureTopBarProps) {
  const titleId = usePageTitleId();
  return (
    <TopBarFrame testId="feature-top-bar" lineTestId="feature-top-bar-line">
      <TopIconButton
        icon={icons.back}
        label="返回"
        testId={backTestId}
        // Like the phone's back, it first asks about unsaved input.
        onTap={() => layers.answersBack() || onBack()}
      />
      {title && (
        <h1 class={css.barTitle} id={titleId} data-testid="feature-title">
          {title}
        </h1>
      )}
      <div class={css.barActions}>{actions}</div>
    </TopBarFrame>
  );
}

interface FeaturePageProps extends FeatureTopBarProps {
  readonly children: ComponentChildren;
  /** A light grey ground, for pages made of white cards. */
  readonly quiet?: boolean;
  readonly testId?: string;
}

/** A whole page: its top bar, and under it a column for what scrolls and what stays. */
export function FeaturePage({ children, quiet, testId, ...bar }: FeaturePageProps) {
  return (
    <div class={`${css.page} ${quiet ? css.quiet : ''}`} data-testid={testId}>
      <FeatureTopBar {...bar} />
      <div class={css.rest}>{children}</div>
    </div>
  );
}

interface PageBodyProps {
  readonly children: ComponentChildren;
  readonly onRefresh?: () => Promise<unknown>;
  /** Stays under what scrolls, where there is room for both. */
  readonly bottom?: ComponentChildren;
  /** In a wide window pictures take the whole width, everything else stands in a column. */
  readonly ofPictures?: boolean;
  readonly scrollerRef?: RefObject<HTMLDivElement | null>;
  readonly testId?: string;
}

/** The scrolling body of a work page. */
export function MiniAppPageBody({ children, bottom, ofPictures, ...scroll }: PageBodyProps) {
  const [lastPart, below] = useFoot(bottom, css.bottom!);
  return (
    <div class={`${css.body} ${bottom ? css.withBottom : ''}`}>
      <ScrollArea {...scroll} class={`${css.bodyScroller} ${ofPictures ? css.ofPictures : ''}`}>
        {children}
        {lastPart}
      </ScrollArea>
      {below}
    </div>
  );
}

/** A page's large title; `trailing` is a compact ActionPillButton. */
export function PageTitleRow({ title, trailing }: { title: string; trailing?: ComponentChildren }) {
  return (
    <div class={css.titleRow}>
      <h1 class={css.title} id={usePageTitleId()}>
        {title}
      </h1>
      {trailing}
    </div>
  );
}

export function SectionHeading({ title, note }: { title: string; note?: string }) {
  return (
    <div class={css.section}>
      <h2 class={css.sectionTitle}>{title}</h2>
      {note && <span class={css.sectionNote}>{note}</span>}
    </div>
  );
}
