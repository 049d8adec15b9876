import type { VNode } from 'preact';
import { textOrEmpty } from '../../../values/json.ts';
import { CardBlockView } from '../../blocks/card-block-view.tsx';
import type { CardBlock, CardPageItem } from '../../model/card-block.ts';
import type { CardPageProps } from './card-page-props.ts';
import css from './frame.module.css';

/** What a page shows of a block. */
interface PagePart extends CardPageItem {
  readonly block: CardBlock;
}

/** A page's blocks in their order; items whose block is not on the card are passed over. */
export function partsOf({ card, page }: Pick<CardPageProps, 'card' | 'page'>): PagePart[] {
  return (page?.items ?? []).flatMap((item) => {
    const block = card.findBlock(item.id);
    return block ? [{ ...item, block }] : [];
  });
}

/** The links that the looks put on stickers and prints. */
export const linksOn = (props: Pick<CardPageProps, 'card' | 'page'>): CardBlock[] =>
  partsOf(props)
    .map(({ block }) => block)
    .filter((block) => block.type === 'link' && !props.card.isWithheld(block));

interface LeadingSection {
  readonly block: CardBlock;
  readonly title: string;
  readonly subtitle: string;
}

/** The section that a page begins with: it stands as the page's heading. */
export function leadingSection({
  card,
  page,
}: Pick<CardPageProps, 'card' | 'page'>): LeadingSection | undefined {
  const first = page?.items[0];
  const block = first && !page.isContinuation ? card.findBlock(first.id) : undefined;
  if (!block?.isSection) return undefined;
  const { title, subtitle } = block.config;
  return { block, title: textOrEmpty(title), subtitle: textOrEmpty(subtitle) };
}

/** A page's blocks below each other. The section that is its heading is left out, unless the page is to be whole. */
export function partViews(props: CardPageProps, isWhole = false): VNode[] {
  const heading = isWhole ? undefined : leadingSection(props);
  const parts = partsOf(props);
  return (heading ? parts.slice(1) : parts).map(({ block, id, from, to }) => {
    const { card, editor } = props;
    const view = <CardBlockView card={card} block={block} from={from} to={to} isEdited={!!editor} />;
    return (
      <div key={`${id}-${from ?? 0}`} class={css.part} data-testid={`card-part-${id}-${from ?? 0}`}>
        {editor ? editor.wrapBlock(block, view) : view}
      </div>
    );
  });
}
