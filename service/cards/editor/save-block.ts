/*
 * Creates blocks and applies changes to them. addBlock builds an empty block and sends the body
 * through changeBlock, so new and existing blocks obey the same limits.
 */
import { isJsonObject } from '../../../src/values/json.ts';
import { badRequest, type Json } from '../../core/area.ts';
import { readFlag } from '../../core/read-fields.ts';
import { isLonger } from '../../core/values.ts';
import { keepDays } from '../appearances.ts';
import { kindOf, mostQuestions, mostRows } from '../block-catalogue.ts';
import type { SavedBlock, SavedCard } from '../saved-card.ts';
import { recognise } from './media-links.ts';
import { membershipRequired, merge } from './save-page.ts';

const longestText = 4000;

function check(type: string, config: Json): void {
  const mostItems = type === 'faq' ? mostQuestions : mostRows;
  if (Array.isArray(config.items) && config.items.length > mostItems) {
    throw badRequest(`这个块最多 ${mostItems} 条。`);
  }
  for (const value of Object.values(config)) {
    if (typeof value === 'string' && isLonger(value, longestText)) {
      throw badRequest(`文字最多 ${longestText} 个字。`);
    }
  }
}

/** Applies a change to a block, the whole change or nothing. */
export function changeBlock(block: SavedBlock, body: Json, today: string): void {
  const { block_type: type } = block;
  const config = isJsonObject(body.config) ? body.config : {};
  check(type, config);
  // This must be compared before the merge overwrites the old text. Sending the saved text again
  // doesn't count as a new wording and leaves the formatting alone.
  const isReworded = config.text !== undefined && config.text !== block.config.text;
  const isMedia = (type === 'video' || type === 'music') && config.url !== undefined;
  const rowsBefore = block.config.items;
  // What recognise finds is spread last and overrides ids that the client sent. A new address that
  // isn't recognised sets an empty id, so the former film's id doesn't linger. For other types
  // false is spread, which adds nothing.
  block.config = merge(block.config, { ...config, ...(isMedia && recognise(type, config.url)) });
  keepDays(block, rowsBefore, today);
  if (isJsonObject(body.content)) block.content = { ...block.content, ...body.content };
  // The formatted text is dropped when only the plain one was sent: it would still be the old text.
  else if (isReworded) block.content = {};
  if (body.enabled !== undefined) block.enabled = readFlag(body, 'enabled');
}

/** Puts a new block at the end of the card. */
export function addBlock(
  card: SavedCard,
  type: string,
  isMember: boolean,
  body: Json,
  today: string,
): SavedBlock {
  const kind = kindOf(type);
  if (!kind) throw badRequest('没有这种版块。');
  if (kind.member && !isMember) throw membershipRequired(`“${kind.label}”是会员版块，开通会员后可以添加。`);
  const block: SavedBlock = {
    block_id: card.lastId + 1,
    block_type: type,
    config: {},
    content: {},
    enabled: true,
    pictures: [],
  };
  // The card is touched only after this succeeds. With lastId 7 a refused body leaves it at 7 and
  // adds nothing; an accepted one becomes block 8.
  changeBlock(block, body, today);
  card.lastId = block.block_id;
  card.blocks.push(block);
  return block;
}
