import type { ComponentChildren } from 'preact';
import { TopIconButton } from '../inputs/buttons.tsx';
import { icons } from '../look/icons.tsx';
import { useFoot } from './keyboard-room.tsx';
import { type LayerOptions, layers } from './layer-stack.ts';
import { useLayerTitleId } from './layers.tsx';
import css from './sheets.module.css';

/**
 * Opens a sheet from the bottom; resolves to what it was closed with, to `undefined` when it was dismissed.
 * A sheet that is longer than the screen scrolls inside. `testId` stands on the sheet itself.
 */
export function showStyledBottomSheet<T = true>(
  render: (close: (result?: T) => void) => ComponentChildren,
  { testId, ...options }: LayerOptions = {},
): Promise<T | undefined> {
  return layers.open<T>(
    'sheet',
    (close) => (
      <div class={css.sheet}>
        <SheetHandle />
        <div class={css.content} data-testid={testId}>
          {render(close)}
        </div>
      </div>
    ),
    options,
  );
}

/** The grab bar at the top of a sheet. */
export function SheetHandle() {
  return (
    <div class={css.handle} data-grab="">
      <div class={css.grabBar} />
    </div>
  );
}

/** A sheet's title beside its close button. */
export function SheetHeader({ title, trailing }: { title: string; trailing?: ComponentChildren }) {
  return (
    <div class={css.header}>
      <h2 class={css.headerTitle} id={useLayerTitleId()}>
        {title}
      </h2>
      {trailing}
      <TopIconButton icon={icons.close} label="关闭" testId="sheet-close" onTap={() => layers.back()} />
    </div>
  );
}

export function SheetTitle({ text }: { text: string }) {
  return (
    <h2 class={css.title} id={useLayerTitleId()}>
      {text}
    </h2>
  );
}

export function SheetParagraph({ text }: { text: string }) {
  return <p class={css.paragraph}>{text}</p>;
}

interface SheetBodyProps {
  readonly children: ComponentChildren;
  /** Stays below what scrolls, where there is room for both. */
  readonly footer?: ComponentChildren;
}

/** The body of a page, or of a sheet that holds nothing else: scrolls over a footer that stays. */
export function SheetBody({ children, footer }: SheetBodyProps) {
  const [lastPart, below] = useFoot(footer, css.footer!);
  return (
    <div class={css.body}>
      <div class={css.scroller}>
        {children}
        {lastPart}
      </div>
      {below}
    </div>
  );
}
