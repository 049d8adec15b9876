/*
 * Shows a card's pages as a deck, where drags, the wheel and keys all act on one DeckState. Its
 * index and direction decide which pages are in the tree. Where each page stands is computed from
 * the same state by placeOf and motionOf, and an effect writes the result straight into the styles
 * of its box, without a render. The canvas keeps the size in which the pages were laid out, and
 * fitCanvas sets the scale at which it is shown.
 */
import { computed, effect } from '@preact/signals';
import type { CSSProperties } from 'preact';
import { useContext, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks';
import { whenIdle } from '../../platform/idle-time.ts';
import { asksForLessMotion } from '../../platform/phone-events.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { ScreenContext, useIsSeen } from '../../ui/layers/layers.tsx';
import { useIntroLength } from '../intro/intro-clock.tsx';
import { IntroBarFade } from '../intro/intro-entrances.tsx';
import { TicketIntroStamp } from '../intro/ticket-intro-stamp.tsx';
import type { CardView } from '../model/card-view.ts';
import { cardCanvasHeight, cardCanvasWidth } from '../model/read-card.ts';
import { ThemedCardPage } from '../themes/frame/themed-card-page.tsx';
import css from './card-deck.module.css';
import { pressKey } from './deck-keys.ts';
import { CardHintPill, CardPageDots } from './deck-signs.tsx';
import { DeckState, type EachFrame } from './deck-state.ts';
import { followWheel } from './deck-wheel.ts';
import { followDeckDrag } from './follow-deck-drag.ts';
import { motionOf, placeOf } from './page-motion.ts';
import { PagedIntroOverlay } from './paged-intro-overlay.tsx';

/** A card made of pages, which a finger turns. */
export function CardDeck({ card }: { card: CardView }) {
  const deck = useScreenState(() => new DeckState(card, { eachFrame, asksForLessMotion }));
  const place = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLDivElement>(null);
  const [width, height] = [cardCanvasWidth(card), cardCanvasHeight(card)];
  // A layout effect runs before the browser paints, so the deck doesn't first appear at a wrong
  // scale.
  useLayoutEffect(() => fitCanvas(place.current!, width, height), [width, height]);
  useEffect(() => followDeckDrag(place.current!, canvas.current!, deck), [deck]);
  useEffect(() => followWheel(place.current!, deck), [deck]);
  // The deck takes the focus, so that its keys work before anything is tapped.
  const isEntering = useIntroLength() !== undefined;
  // During the intro the focus is left alone. When the intro ends, isEntering changes and the
  // effect runs again. Without preventScroll the browser could scroll the deck into view.
  useLayoutEffect(() => {
    if (!isEntering) place.current!.focus({ preventScroll: true });
  }, [isEntering]);
  const isSeen = useIsSeen();
  // A deck that can no longer be seen is brought to rest.
  useEffect(() => {
    if (!isSeen) deck.rest();
  }, [deck, isSeen]);
  const size = { '--width': `${width}px`, '--height': `${height}px` } as CSSProperties;
  return (
    <section
      ref={place}
      class={css.place}
      style={size}
      aria-label={`${card.displayName}，共 ${deck.pages.length} 页`}
      tabIndex={-1}
      onKeyDown={(event) => pressKey(event, deck)}
      data-testid="card-deck"
    >
      <div class={css.deck}>
        <div ref={canvas} class={css.canvas}>
          <DeckPages card={card} deck={deck} />
          <TicketIntroStamp card={card} />
          <IntroBarFade>
            <div class={css.over}>
              <CardPageDots card={card} deck={deck} />
              <CardHintPill card={card} deck={deck} />
            </div>
          </IntroBarFade>
        </div>
      </div>
    </section>
  );
}

const eachFrame: EachFrame = (draw) => {
  let frame = requestAnimationFrame(function next(time) {
    // The next frame is requested before drawing, and its id replaces the old one. So draw may
    // itself stop the loop: the cancel function then finds the request that is still pending.
    frame = requestAnimationFrame(next);
    draw(time);
  });
  return () => cancelAnimationFrame(frame);
};

/** Shows the pages as large as they fit, in the proportions in which they were laid out. */
function fitCanvas(place: HTMLElement, width: number, height: number): () => void {
  const resize = () => {
    // The smaller ratio lets the whole page fit: a place of 390 by 600 and a canvas of 375 by 750
    // give 1.04 and 0.8, so 0.8.
    const scale = Math.min(place.clientWidth / width, place.clientHeight / height);
    // A place without size gives 0, and a division of 0 by 0 gives NaN. In both cases the scale is
    // 1 until a resize brings a usable one.
    const isUsable = Number.isFinite(scale) && scale > 0;
    // Rounded down to four decimals, so that the page doesn't become larger than its place:
    // 0.83337 becomes 0.8333.
    const shown = isUsable ? Math.max(0.05, Math.floor(scale * 10_000) / 10_000) : 1;
    place.style.setProperty('--scale', String(shown));
  };
  resize();
  const observer = new ResizeObserver(resize);
  observer.observe(place);
  return () => observer.disconnect();
}

interface DeckPagesProps {
  readonly card: CardView;
  readonly deck: DeckState;
}

/** The visible page, and its neighbours: drawn while the deck rests, so that a turn starts at once. */
function DeckPages({ card, deck }: DeckPagesProps) {
  const [index, direction] = [deck.index.value, deck.direction.value];
  // Holds the index whose neighbours may be drawn, not a yes or no. After a turn it no longer
  // equals the new index, so permission has to be given again.
  const [hasNeighbours, setNeighbours] = useState<number>();
  useEffect(() => {
    if (direction !== 0) return;
    // The wait for idle time isn't cancelled here, so a late answer must be ignored once the deck
    // has turned or is gone.
    let isWanted = true;
    void whenIdle().then(() => {
      if (isWanted) setNeighbours(index);
    });
    return () => {
      isWanted = false;
    };
  }, [index, direction]);
  const drawn = useRef<readonly number[]>([]);
  // The filter still reads the previous list, since the new one is assigned afterwards. With 1, 2
  // and 3 drawn, a turn to 3 keeps 2 and 3, while 4 waits for idle time. During a turn the page it
  // leads to is drawn at once.
  drawn.current = [index - 1, index, index + 1].filter((one) => {
    const isNeeded = one === index || one === index + direction;
    return deck.has(one) && (isNeeded || hasNeighbours === index || drawn.current.includes(one));
  });
  // Keyed by index, so that a page which stays in the list keeps its elements and state.
  return drawn.current.map((one) => <DeckPage key={one} card={card} deck={deck} index={one} />);
}

/** One page. A turn only changes the styles of its box, so that its content isn't drawn again. */
function DeckPage({ card, deck, index }: DeckPagesProps & { index: number }) {
  const box = useRef<HTMLDivElement>(null);
  // Made once for a page, so that view remains the same element and a render of this component
  // doesn't go through the page's content again.
  const { place, role, view } = useMemo(() => {
    const place = computed(() => placeOf(index, deck));
    // Stays 0 for other transitions and for pages that aren't moving, so those are not told of
    // each step of a turn.
    const tear = computed(() =>
      deck.transition === 'tear' && place.value.role === 'moving' ? place.value.turned : 0,
    );
    // Indexes before coverOffset have no entry in pages: with an offset of 1, index 0 gets no page
    // and the numbers 0 and 0, and index 1 is page 1.
    const page = deck.pages[index - deck.coverOffset];
    const [number, count] = page ? [index - deck.coverOffset + 1, deck.pages.length] : [0, 0];
    const drawn = (
      <ThemedCardPage card={card} page={page} number={number} count={count} deck={deck} tear={tear} />
    );
    // The role is computed apart from the place, which changes throughout a turn. Reading it below
    // renders the page only when the role itself changes.
    return {
      place,
      role: computed(() => place.value.role),
      view: index === deck.firstIndex ? <PagedIntroOverlay card={card}>{drawn}</PagedIntroOverlay> : drawn,
    };
  }, [card, deck, index]);
  // The effect runs at once, so the box has its styles before the first paint, and it returns the
  // function that ends it, which serves as the cleanup.
  useLayoutEffect(
    () =>
      effect(() => {
        // The shade isn't a style itself: 0.25 becomes brightness(0.75). Without shade the empty
        // text removes a filter set earlier.
        const { shade, ...motion } = motionOf(place.value, deck, cardCanvasHeight(card));
        const filter = shade > 0 ? `brightness(${1 - shade})` : '';
        Object.assign(box.current!.style, motion, { filter });
      }),
    [card, deck, place],
  );
  // Films and animations pause on a page that can't be seen.
  const screen = useContext(ScreenContext);
  // Handed on through the context, so that a page counts as in front only if the screen around it
  // does too.
  const isInFront = screen.isInFront && role.value !== 'behind';
  return (
    <div ref={box} class={css.page} data-role={role.value}>
      <ScreenContext.Provider value={{ ...screen, isInFront }}>{view}</ScreenContext.Provider>
    </div>
  );
}
