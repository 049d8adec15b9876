import css from './card-layout-thumbnail.module.css';

interface Palette {
  readonly background: string;
  readonly band: string;
  readonly paper: string;
}

const palettes: ReadonlyMap<string, Palette> = new Map([
  ['ticket', { background: '#2B1F66', band: '#FD8BA8', paper: '#F4F0FF' }],
  ['journal', { background: '#FFF8EC', band: '#F2B28A', paper: '#FFFBF2' }],
  ['magazine', { background: '#2A2238', band: '#EDFF4A', paper: '#4A4458' }],
  ['polaroid', { background: '#F3EEE6', band: '#D7B184', paper: '#FFFFFF' }],
]);
const others: Palette = { background: '#EEF2FF', band: '#E9D5FF', paper: '#FFFFFF' };

/** A layout in miniature, in its own colours. */
export function CardLayoutThumbnail({ layout }: { layout: string }) {
  const { background, band, paper } = palettes.get(layout) ?? others;
  return (
    <span
      class={css.card}
      style={{ background, color: `color-mix(in srgb, ${background} 70%, transparent)` }}
      data-testid={`card-home-thumb-${layout}`}
    >
      <i class={css.band} style={{ background: band }} />
      <span class={css.paper} style={{ background: paper }}>
        <i class={css.title} />
        <i class={css.strip} />
        <i class={css.strip} />
      </span>
    </span>
  );
}
