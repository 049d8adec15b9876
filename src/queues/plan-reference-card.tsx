import { useState } from 'preact/hooks';
import type { JsonObject } from '../net/api-error.ts';
import { asJsonMap, asStringList, jsonIntOr, textOrEmpty } from '../net/json.ts';
import { darkenColour, parseHexColorOrInk, seeThrough } from '../ui/look/colours.ts';
import { PillTag } from '../ui/pages/cards.tsx';
import { MediaImageView, usePictureAddress } from '../ui/pictures/images.tsx';
import { NearViewportGate } from '../ui/pictures/near-viewport-gate.tsx';
import { useToldFailure } from '../ui/pictures/told-failure.tsx';
import type { PictureColours } from './picture-colours.ts';
import css from './plan-reference-card.module.css';
import { readReferenceType, typeLooks } from './queue-items.ts';

const dimensions = { shot: '景别', angle: '角度', brightness: '明度', scene: '场景' };

/** How high a picture may stand here, whatever its own form. */
function ratioOf({ aspect_ratio: ratio }: JsonObject): number {
  return typeof ratio === 'number' && ratio > 0 ? Math.min(Math.max(ratio, 0.4), 2.5) : 0.75;
}

interface ReferenceCardProps {
  /** A picture as the plan lists it. */
  readonly item: JsonObject;
  readonly colours: PictureColours;
  /** What the service calls the groups of tags. */
  readonly tagLabels?: JsonObject;
}

/** A picture of a shoot plan with all that helps to take one like it. */
export function ShootPlanReferenceCard({ item, colours, tagLabels = {} }: ReferenceCardProps) {
  const index = jsonIntOr(item.index, 0);
  if (item.visible !== true) {
    return (
      <div class={css.hidden} data-testid={`sp-item-${index}`}>
        <span>#{index}</span>
        <span class={css.note}>这张图不可见</span>
      </div>
    );
  }
  const { label, colour } = typeLooks[readReferenceType(item.reference_type)];
  const tags = asJsonMap(item.tags);
  const thumb = textOrEmpty(item.thumb_url);
  return (
    <div class={css.card} data-testid={`sp-item-${index}`}>
      <div class={css.picture} style={{ aspectRatio: ratioOf(item) }}>
        <NearViewportGate>
          {(isNear) => isNear && thumb && <Picture link={thumb} label={`例图 ${index}`} />}
        </NearViewportGate>
      </div>
      <div class={css.texts}>
        <div class={css.head}>
          <span class={css.number}>#{index}</span>
          <PillTag text={label} colour={darkenColour(colour)} fill={seeThrough(colour, 0.14)} />
        </div>
        {Object.entries(dimensions).map(([key, name]) => {
          const values = asStringList(tags[key]);
          return (
            values.length > 0 && (
              <div key={key} class={css.row}>
                <span class={css.label}>{textOrEmpty(tagLabels[key]) || name}</span>
                <span class={css.values}>{values.join(' · ')}</span>
              </div>
            )
          );
        })}
        <Swatches index={index} link={thumb} colours={colours} />
        <Pose points={asStringList(item.pose_points)} />
        <Lighting link={textOrEmpty(item.lighting_url)} />
      </div>
    </div>
  );
}

/** Where people stand before their subject, grey alone would leave them guessing. */
const Picture = (props: { link: string; label: string }) => (
  <MediaImageView {...props} {...useToldFailure()} width="100%" height="100%" />
);

/** Stands for itself: colours that arrive draw no more than this row. */
function Swatches({ index, link, colours }: { index: number; link: string; colours: PictureColours }) {
  const found = colours.of(link).value;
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
  // Its form is known once it is there, and kept while it is far from the screen.
  const [ratio, setRatio] = useState(1.5);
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
  const address = usePictureAddress(link);
  if (!address) return null;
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
