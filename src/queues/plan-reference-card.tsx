/*
 * Draws one item of a shoot plan as a card, or as a short numbered note when the item is not
 * visible. The item's fields flow down into small parts, and the parts for colours, pose and
 * lighting draw nothing when they have no data. Colours arrive later through a signal per picture
 * link, while the lighting diagram reports its proportions upwards once it has loaded. Both images
 * are created only near the viewport, inside boxes whose proportions are set without them.
 */
import { useState } from 'preact/hooks';
import { darkenColour, parseHexColorOrInk, seeThrough } from '../ui/look/colours.ts';
import { PillTag } from '../ui/pages/cards.tsx';
import { LoadErrorView } from '../ui/pages/load-failures.tsx';
import { MediaImageView, usePictureAddress } from '../ui/pictures/images.tsx';
import { NearViewportGate } from '../ui/pictures/near-viewport-gate.tsx';
import { usePictureFailure, useToldFailure } from '../ui/pictures/told-failure.tsx';
import type { PictureColours } from './picture-colours.ts';
import css from './plan-reference-card.module.css';
import { typeLooks } from './reference-queue.ts';
import type { PlanItem } from './shoot-plan.ts';

/** The picture's proportions, within limits. */
const ratioOf = ({ aspectRatio }: PlanItem): number =>
  aspectRatio > 0 ? Math.min(Math.max(aspectRatio, 0.4), 2.5) : 0.75;

interface ReferenceCardProps {
  readonly item: PlanItem;
  /**
   * The card only reads from this. Nothing here starts the search, so the swatches stay away until
   * `find` has reached the picture.
   */
  readonly colours: PictureColours;
}

/** A picture of a shoot plan with all that helps to take one like it. */
export function ShootPlanReferenceCard({ item, colours }: ReferenceCardProps) {
  const { index, thumbUrl } = item;
  // This comes before the look of the type is fetched and before any part that loads something, so
  // a hidden item costs no request. It keeps its number and test id.
  if (!item.isVisible) {
    return (
      <div class={css.hidden} data-testid={`sp-item-${index}`}>
        <span>#{index}</span>
        <span class={css.note}>这张图不可见</span>
      </div>
    );
  }
  const { label, colour } = typeLooks[item.type];
  return (
    <div class={css.card} data-testid={`sp-item-${index}`}>
      <div class={css.picture} style={{ aspectRatio: ratioOf(item) }}>
        <NearViewportGate>
          {(isNear) => isNear && thumbUrl && <Picture link={thumbUrl} label={`例图 ${index}`} />}
        </NearViewportGate>
      </div>
      <div class={css.texts}>
        <div class={css.head}>
          <span class={css.number}>#{index}</span>
          <PillTag text={label} colour={darkenColour(colour)} fill={seeThrough(colour, 0.14)} />
        </div>
        {item.tags.map(({ group, label, values }) => (
          <div key={group} class={css.row}>
            <span class={css.label}>{label}</span>
            <span class={css.values}>{values.join(' · ')}</span>
          </div>
        ))}
        <Swatches index={index} link={thumbUrl} colours={colours} />
        <Pose points={item.posePoints} />
        <Lighting link={item.lightingUrl} />
      </div>
    </div>
  );
}

/** Tells a failed load: during a shoot, a grey area alone would leave people guessing. */
const Picture = (props: { link: string; label: string }) => (
  <MediaImageView {...props} {...useToldFailure()} width="100%" height="100%" />
);

/** A component of its own, so that colours that arrive redraw only this row. */
function Swatches({ index, link, colours }: { index: number; link: string; colours: PictureColours }) {
  // Reading `value` while rendering subscribes this component. `of` returns the same signal for
  // the same link, even before the search has reached it, so the colours written later arrive
  // here.
  const found = colours.of(link).value;
  // Empty means not found yet, but also a link that `parseTrustedUrl` refused. In both cases the
  // label is left out too.
  if (found.length === 0) return null;
  return (
    <div class={css.colours}>
      <span class={css.label}>主色</span>
      {found.map((colour) => (
        <span
          key={colour}
          class={css.swatch}
          style={{ background: parseHexColorOrInk(colour) }}
          data-testid={`sp-color-${index}-${colour}`}
        />
      ))}
    </div>
  );
}

function Pose({ points }: { points: readonly string[] }) {
  if (points.length === 0) return null;
  return (
    <>
      <h3 class={css.title}>动作引导</h3>
      {points.map((point, index) => (
        <p key={index} class={css.point}>
          · {point}
        </p>
      ))}
    </>
  );
}

function Lighting({ link }: { link: string }) {
  // The diagram's proportions, known once it has loaded. They stay when it is removed far from the screen.
  const [ratio, setRatio] = useState(1.5);
  // The check stands after `useState` because hooks must run in the same order on each render,
  // also when the link changes to or from empty.
  if (link === '') return null;
  return (
    <>
      <h3 class={css.title}>灯位图</h3>
      <div class={css.diagram} style={{ aspectRatio: ratio }}>
        <NearViewportGate>
          {(isNear) => isNear && <Diagram link={link} onRatio={setRatio} />}
        </NearViewportGate>
      </div>
    </>
  );
}

function Diagram({ link, onRatio }: { link: string; onRatio: (ratio: number) => void }) {
  // `onFailure` goes to the hook that loads the address; what remains, with the message, is handed
  // to the error view.
  const { onFailure, ...failure } = usePictureFailure();
  const address = usePictureAddress(link, { onFailure });
  // Without an address there is either a failure to tell or a load still under way, which leaves
  // the box empty.
  if (!address) return failure.message && <LoadErrorView {...failure} />;
  // The loaded size replaces the starting ratio of 1.5: 800 by 1000 gives 0.8. An image that
  // reports 0 by 0 gives NaN, which becomes 1.
  return (
    <img
      class={css.drawing}
      src={address}
      alt="灯位图"
      draggable={false}
      onLoad={({ currentTarget: image }) => onRatio(image.naturalWidth / image.naturalHeight || 1)}
    />
  );
}
