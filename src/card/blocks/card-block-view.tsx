/*
 * Chooses the component that draws a block by the block's type, and puts its output in the common
 * block box. The table is built once, when the module loads; each render looks the type up and
 * passes the props on unchanged, so the range and the edited flag reach whichever component is
 * chosen. Types may share a component, which can then read the type itself, as SectionTitle does
 * to tell its two headings apart.
 */
import type { FunctionComponent } from 'preact';
import { byBlockType } from '../model/block-type.ts';
import { AvailabilityBlock } from './availability-block.tsx';
import type { CardBlockProps } from './block-parts.tsx';
import css from './blocks.module.css';
import { CopyTextBlock } from './copy-text-block.tsx';
import { DividerBlock, SectionTitle, SpacerBlock } from './divider-blocks.tsx';
import { FaqBlock } from './faq-block.tsx';
import { ImageBlock, PictureRows, SplitImage } from './image-blocks.tsx';
import { ImageGrid } from './image-grid.tsx';
import { ImageSlider } from './image-slider.tsx';
import { LinkBlock } from './link-block.tsx';
import { MediaLinkBlock } from './media-link-block.tsx';
import { PriceListBlock } from './price-list-block.tsx';
import { ScheduleBlock } from './schedule-block.tsx';
import { TextBlock } from './text-block.tsx';

/**
 * A type entered as undefined, like page_break, is drawn as nothing, just like a type the lookup
 * doesn't find.
 */
const views = byBlockType<FunctionComponent<CardBlockProps> | undefined>({
  link: LinkBlock,
  section: SectionTitle,
  section_title: SectionTitle,
  text: TextBlock,
  spacer: SpacerBlock,
  divider: DividerBlock,
  image: ImageBlock,
  image_row3: PictureRows,
  product: PictureRows,
  image_slider: ImageSlider,
  image_split: SplitImage,
  image_grid: ImageGrid,
  works_wall: ImageGrid,
  schedule: ScheduleBlock,
  price_list: PriceListBlock,
  video: MediaLinkBlock,
  music: MediaLinkBlock,
  faq: FaqBlock,
  copy_text: CopyTextBlock,
  availability: AvailabilityBlock,
  page_break: undefined,
});

/** One block of a card. A kind that this version doesn't know takes no room. */
export function CardBlockView(props: CardBlockProps) {
  const View = views.get(props.block.type);
  // Without a component the result is undefined, so not even the wrapping div is put on the page.
  return (
    View && (
      <div class={css.block}>
        <View {...props} />
      </div>
    )
  );
}
