/*
 * Shows one arranged entry as a tile that answers to a tap and to a long press. `miniAppArtKey`
 * maps the entry's id to the key of a drawing, which then also picks the background; an entry
 * without such a key shows its own icon on a quiet fill.
 */
import { useEffect, useRef } from 'preact/hooks';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { PathIcon } from '../../ui/look/icons.tsx';
import { BadgePill } from '../../ui/pages/cards.tsx';
import { followLongPress } from '../../ui/touch/long-press.ts';
import { MiniAppArt } from './mini-app-art.tsx';
import css from './mini-app-tile.module.css';
import type { MiniAppEntry } from './mini-apps-layout.ts';

/**
 * Does two jobs: it gives the background, and a key listed here counts as having a drawing.
 * `shooting_tools` has none of its own, so its tile shows the rainbow.
 */
const colours: Readonly<Record<string, string>> = {
  reference_queues: '#fd8ba8',
  publish: '#ffc857',
  bookings: '#9edbb8',
  color_assistant: '#49d6c8',
  shooting_tools: '#c9b8ff',
};

/** The drawing of an entry; those without one show their icon. */
export function miniAppArtKey(id: string): string | undefined {
  // Both share one drawing and its colour: `availability` becomes `bookings` and so gets #9edbb8.
  if (id === 'bookings_tasks' || id === 'availability') return 'bookings';
  // `library` is named apart because it has a drawing but no colour in this table.
  return id === 'library' || id in colours ? id : undefined;
}

interface MiniAppTileProps {
  readonly entry: MiniAppEntry;
  readonly isPinned: boolean;
  readonly onTap: () => void;
  readonly onLongPress: () => void;
}

/** One tool on the page "更多". */
export function MiniAppTile({ entry, isPinned, onTap, onLongPress }: MiniAppTileProps) {
  const { id, label, icon, subs, locked } = entry;
  const place = useRef<HTMLDivElement>(null);
  // Holds the handler of the latest render. The effect below runs once, and without this ref it
  // would keep calling the handler of the first render.
  const press = useRef(onLongPress);
  press.current = onLongPress;
  // Effects run after the element is in place, so the ref is set by then. What `followLongPress`
  // returns becomes the effect's cleanup.
  useEffect(() => followLongPress(place.current!, () => press.current()), []);
  const art = miniAppArtKey(id);
  return (
    <div ref={place} class={css.place}>
      <Pressable
        class={css.tile!}
        style={{ backgroundColor: colours[art ?? ''] ?? 'var(--fill-quiet)' }}
        testId={`more-tile-${id}`}
        onTap={onTap}
      >
        <span class={css.art} data-testid={`more-tile-art-${id}`}>
          {art ? (
            <MiniAppArt name={art} scale={2 / 7} />
          ) : (
            <span class={css.icon}>
              <PathIcon commands={icon} size={24} />
            </span>
          )}
        </span>
        <span class={css.titleRow} data-testid={`more-tile-title-${id}`}>
          <span class={css.title}>{label}</span>
          {locked && <BadgePill text="会员" fill="#fd8ba8" colour="var(--ink)" />}
          {isPinned && <BadgePill text="置顶" fill="rgb(36 33 42 / 78%)" colour="white" />}
        </span>
        {subs.length > 0 && <span class={css.subs}>{subs.join(' · ')}</span>}
      </Pressable>
    </div>
  );
}
