/*
 * Draws a ticket as two pieces, a pass with the page's content and a stub with the owner's
 * picture, name and bio, and moves them apart as it is torn. `useTear` hands out refs for the
 * pieces and the perforation. Whenever the tear signal changes, it asks `ticketTear` for the new
 * styles and `move` writes them straight to the elements, past the renderer.
 */
import { effect } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { interTextStyle } from '../../../ui/look/text-styles.ts';
import { padTwoDigits } from '../../../values/days.ts';
import { CardAvatar } from '../../blocks/card-header-parts.tsx';
import { IntroSlideUp } from '../../intro/intro-entrances.tsx';
import type { CardView } from '../../model/card-view.ts';
import { staggeredDelays } from '../../view/staggered-delays.ts';
import { type CardPageProps, isCoverRole } from '../frame/card-page-props.ts';
import { PageFooter } from '../frame/page-footer.tsx';
import { PageHeading } from '../frame/page-heading.tsx';
import { partViews } from '../frame/page-parts.tsx';
import { ScrollColumn } from '../frame/scroll-column.tsx';
import { EditedTicketOwner, TicketOwner } from './ticket-owner.tsx';
import css from './ticket-page.module.css';
import { TicketBarcode, TicketPerforation } from './ticket-pieces.tsx';
import { type PieceMotion, ticketTear } from './ticket-tear.ts';

const ink = '#2B1F66';

/** A pass for an event, with the stub that is torn off it. */
export function TicketPage(props: CardPageProps) {
  // The paper has to stay the first child of both the pass and the stub, because `move` clips
  // whatever element comes first.
  const pieces = useTear(props);
  // The choice only matters on the cover; other pages look the same with this part of the code,
  // whether edited or not.
  const OwnerView = props.editor ? EditedTicketOwner : TicketOwner;
  return (
    <div class={css.ticket}>
      <div ref={pieces.pass} class={css.pass} data-testid="card-ticket-body">
        <div class={css.paper}>
          <PassBand {...props} />
          <ScrollColumn class={css.text}>
            {isCoverRole(props) ? (
              <OwnerView {...props} />
            ) : (
              <>
                <PageHeading {...props} size={34} />
                {partViews(props)}
                <PageFooter {...props} />
              </>
            )}
          </ScrollColumn>
        </div>
      </div>
      <div ref={pieces.stub} class={css.stub} data-testid="card-ticket-stub">
        <div class={css.paper}>
          <div ref={pieces.perforation}>
            <TicketPerforation />
          </div>
          <StubRow card={props.card} testId={props.editor && 'edit-ticket-stub'} />
        </div>
      </div>
    </div>
  );
}

/** Moves the pieces with the tear. Nothing is drawn again for it. */
function useTear({ tear, deck }: CardPageProps) {
  const pass = useRef<HTMLDivElement>(null);
  const stub = useRef<HTMLDivElement>(null);
  const perforation = useRef<HTMLDivElement>(null);
  // A layout effect runs once the refs are filled and before the browser paints, so a page that
  // appears already half torn is never seen whole.
  useLayoutEffect(() => {
    if (!tear) return;
    // The inner effect runs again when either signal it reads changes. Returning its disposer ends
    // the subscription when the page goes away or gets another tear or deck.
    return effect(() => {
      // Without a deck the tear counts as made by hand, so the stub doesn't shake.
      const motion = ticketTear(tear.value, deck?.isTornFromRest.value === true);
      // The hint is set only while the ticket is torn; an empty string removes it again.
      const willChange = tear.value > 0 ? 'translate, rotate' : '';
      move(pass.current!, { ...motion.pass, willChange });
      move(stub.current!, { ...motion.stub, willChange });
      // The line fades early: at a tear of 0.2 a third of it is left, and from 0.3 on it is gone.
      perforation.current!.style.opacity = String(motion.perforation);
    });
  }, [tear, deck]);
  return { pass, stub, perforation };
}

/** Only the paper in the piece is clipped: clipping the piece would cut off its shadow. */
function move(piece: HTMLElement, { clipPath, ...motion }: PieceMotion & { willChange: string }): void {
  // With `clipPath` taken out, what remains is `translate`, `rotate` and `willChange`, which
  // belong to the whole piece.
  Object.assign(piece.style, motion);
  // An empty `clipPath` clears the torn edge, so the paper is whole again when the tear returns to
  // 0.
  (piece.firstElementChild as HTMLElement).style.clipPath = clipPath;
}

function PassBand({ number, count }: CardPageProps) {
  const style = interTextStyle(12, { weight: 900, colour: ink, letterSpacing: 1 });
  // TicketOwner computes the same run and skips these two delays, so a change to the numbers has
  // to be made in both places.
  const [title, place] = staggeredDelays(2, 900, 430, 55);
  return (
    <div class={css.band} style={style}>
      <IntroSlideUp class={css.bandTitle} delay={title!} offset={8} duration={300}>
        TAVLO CREATOR PASS
      </IntroSlideUp>
      <IntroSlideUp delay={place!} offset={8} duration={300}>
        No.{padTwoDigits(number)} / {padTwoDigits(count)}
      </IntroSlideUp>
    </div>
  );
}

function StubRow({ card, testId }: { card: CardView; testId?: string }) {
  // Each delay becomes a full set of entrance props, to be spread below. The order of the names is
  // the order of entry, from the picture to the barcode.
  const [avatar, name, bio, barcode] = staggeredDelays(4, 1280, 220, 50).map((delay) => ({
    delay,
    offset: 8,
    duration: 300,
  }));
  return (
    <div class={css.stubRow} data-testid={testId}>
      <IntroSlideUp {...avatar!} class={css.face}>
        <CardAvatar card={card} size={64} cornerRadius={10} />
      </IntroSlideUp>
      <div class={css.stubText}>
        <IntroSlideUp {...name!}>
          <p class={css.stubName} style={interTextStyle(16, { weight: 900, colour: ink })}>
            {card.displayName}
          </p>
        </IntroSlideUp>
        <IntroSlideUp {...bio!}>
          <p class={css.stubBio} style={interTextStyle(12, { colour: ink, lineHeight: 1.5 })}>
            {card.headerBio}
          </p>
        </IntroSlideUp>
      </div>
      <IntroSlideUp {...barcode!}>
        <TicketBarcode />
      </IntroSlideUp>
    </div>
  );
}
