import { computed, type ReadonlySignal } from '@preact/signals';
import { isSameValue } from '../../../state/merge-rows.ts';
import { asJsonMap, asJsonMapList, type JsonObject, textOrEmpty } from '../../../values/json.ts';
import { CardView } from '../../model/card-view.ts';
import { cardPages } from '../../model/read-card.ts';
import type { CardEditorState } from '../card-editor-state.ts';
import { EditorCardBlock } from '../editor-data.ts';
import { keepEqual } from '../keep-equal.ts';
import { blockSummaryLine } from '../sheets/block-summary.ts';
import { isBlank } from './blank-block.ts';
import { buildEditorPreviewCard, pageMarksForCard } from './preview-card.ts';

/** One block as its row shows it. */
export interface PreviewRow {
  /** The block as visitors get it, with what was typed since. */
  readonly shown: JsonObject;
  /** Its kind as it was saved. */
  readonly type: string;
  /** The title of its type, and a summary of its content. */
  readonly name: string;
  readonly isEnabled: boolean;
  /** There is nothing in it to be seen. */
  readonly isBlank: boolean;
  /** Such as "已隐藏" or "审核中". */
  readonly badges: readonly string[];
}

const reviewBadges: Readonly<Record<string, string>> = { pending: '审核中', rejected: '未通过审核' };
const scheduleBadges: Readonly<Record<string, string>> = { ended: '已过期', upcoming: '未开始' };

const badgesOf = (block: EditorCardBlock): string[] =>
  [
    !block.isEnabled && '已隐藏',
    block.isMemberHidden && '会员已到期 · 公开页不显示',
    reviewBadges[block.reviewStatus],
    block.isUrlBlocked && '链接不可用',
    scheduleBadges[block.scheduleState],
  ].filter((badge) => typeof badge === 'string');

/** A setting as visitors get it: rows without those that are still empty, and questions under other names. */
function asShown(type: string, key: string, value: unknown): unknown {
  if (key !== 'items' || !Array.isArray(value)) return value;
  const rows = asJsonMapList(value).filter((row) =>
    Object.values(row).some((text) => textOrEmpty(text).trim()),
  );
  return type === 'faq' ? rows.map(({ title, body }) => ({ q: title, a: body })) : rows;
}

/**
 * The shown settings with those typed since. Only settings whose saved values are known to show so can be replaced at
 * once; the others wait for the service's reply.
 */
function withTyped(type: string, shown: JsonObject, saved: JsonObject, typed: JsonObject): JsonObject {
  const changed = Object.entries(typed)
    .filter(([key, value]) => value !== saved[key] && isSameValue(asShown(type, key, saved[key]), shown[key]))
    .map(([key, value]) => [key, asShown(type, key, value)]);
  return changed.length > 0 ? { ...shown, ...Object.fromEntries(changed) } : shown;
}

/** A computed signal that keeps its old value while the new one is equal, so that views don't redraw. */
function steady<T>(read: () => T): ReadonlySignal<T> {
  let last: T | undefined;
  return computed(() => {
    last = keepEqual(last, read());
    return last;
  });
}

export const showsPages = (card: CardView): boolean =>
  card.theme.isEditedByPage && cardPages(card).length > 0;

/** The card on the editor's screen. Each part has its own signal, so that typing redraws that part alone. */
export class EditorPreview {
  readonly #state: CardEditorState;
  /** Nothing until the card has been loaded. */
  readonly card: ReadonlySignal<CardView | undefined>;
  /** Blocks take their look from it. It stays the same while one of them changes. */
  readonly cardWithoutBlocks: ReadonlySignal<CardView | undefined>;
  /** The card with the header texts as they are being typed. */
  readonly head: ReadonlySignal<CardView | undefined>;
  /** The names of pages, by the id of the block that they begin with. */
  readonly pageMarks: ReadonlySignal<ReadonlyMap<string, string>>;

  constructor(state: CardEditorState) {
    this.#state = state;
    let last: CardView | undefined;
    this.card = computed(() => {
      const [data, card] = [state.data.value, state.card.value];
      if (data && card) {
        last = buildEditorPreviewCard(data, card, { keepsLayout: showsPages(card), before: last });
      }
      return last;
    });
    this.cardWithoutBlocks = this.#variant(({ blocks, socials, pagination, ...json }) => json);
    this.head = this.#variant((json) => {
      const { headline, bio, tags, align } = state.header;
      return { ...json, header: { ...asJsonMap(json.header), headline, bio, tags, align } };
    });
    this.pageMarks = computed(() => {
      const card = state.card.value;
      return card ? pageMarksForCard(card) : new Map();
    });
  }

  #variant(change: (json: JsonObject) => JsonObject): ReadonlySignal<CardView | undefined> {
    let last: CardView | undefined;
    return computed(() => {
      const card = this.card.value;
      const json = card && keepEqual(last?.json, change(card.json));
      if (json && json !== last?.json)
        last = new CardView(json, { source: card.source, follow: card.follow });
      return last;
    });
  }

  rowOf(id: number): ReadonlySignal<PreviewRow | undefined> {
    const state = this.#state;
    return steady(() => {
      const data = state.data.value;
      const known = data?.blockById(id);
      if (!data || !known) return undefined;
      const block = new EditorCardBlock(state.saves.part(id).record.value, known.shown);
      const shown = block.toRenderBlock().json;
      const config = withTyped(block.type, asJsonMap(shown.config), known.config, block.config);
      return {
        shown: config === shown.config ? shown : { ...shown, config },
        type: block.type,
        name: [data.catalog.titleOf(block.type), blockSummaryLine(block)].filter(Boolean).join('：'),
        isEnabled: block.isEnabled,
        isBlank: isBlank(block.type, block.config, config),
        badges: badgesOf(block),
      };
    });
  }
}
