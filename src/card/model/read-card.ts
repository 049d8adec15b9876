import {
  asJsonMap,
  asJsonMapList,
  isJsonObject,
  type JsonObject,
  jsonDoubleOrNull,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import type { CardBackgroundLayer } from './card-background.ts';
import { CardPage } from './card-block.ts';

// What a card says of its look and its owner. Nothing in it is required: an empty one reads as a classic card.

interface HasJson {
  readonly json: JsonObject;
}

export const cardThemeIsDark = ({ json }: HasJson): boolean => asJsonMap(json.theme).dark === true;

export const cardBackgroundLayers = ({ json }: HasJson): CardBackgroundLayer[] =>
  asJsonMapList(asJsonMap(asJsonMap(json.theme).background).layers);

export const cardMotion = ({ json }: HasJson): JsonObject => asJsonMap(asJsonMap(json.theme).motion);
/** "flow", "stars", "video", or empty. */
export const cardMotionType = (card: HasJson): string => textOrEmpty(cardMotion(card).type);

const cardLayoutOf = ({ json }: HasJson): JsonObject => asJsonMap(json.layout);
export const cardLayoutKey = (card: HasJson): string => textOrEmpty(cardLayoutOf(card).key) || 'classic';
/** Without pages there would be nothing to see: such a card scrolls. */
export const isPagedCardLayout = (card: HasJson): boolean =>
  cardLayoutOf(card).mode === 'paged' && cardPages(card).length > 0;
export const layoutHasCoverPage = (card: HasJson): boolean => cardLayoutOf(card).page0 === true;
/** "tear", "pin", or anything else for a page that flips. */
export const cardLayoutTransition = (card: HasJson): string => textOrEmpty(cardLayoutOf(card).transition);
/** "y" turns pages upwards. */
export const cardLayoutAxis = (card: HasJson): string => textOrEmpty(cardLayoutOf(card).axis);
export const cardLayoutHint = (card: HasJson): string => textOrEmpty(cardLayoutOf(card).hint);

export function cardPages({ json }: HasJson): CardPage[] {
  const pages = isJsonObject(json.pagination) ? json.pagination.pages : undefined;
  return asJsonMapList(pages).map((page) => new CardPage(page));
}

export const cardIntro = ({ json }: HasJson): JsonObject => asJsonMap(json.intro);
export const creatorCardIntroType = (card: HasJson): string => textOrEmpty(cardIntro(card).type);
/** The card opens with a photo or video of its own. */
export const cardHasIntroMedia = (card: HasJson): boolean =>
  ['photo', 'video'].includes(creatorCardIntroType(card)) && textOrEmpty(cardIntro(card).src) !== '';

const cardOwner = ({ json }: HasJson): JsonObject => asJsonMap(json.owner);
export const cardOwnerUsername = (card: HasJson): string => textOrEmpty(cardOwner(card).username);
export const cardOwnerAvatarUrl = (card: HasJson): string => textOrEmpty(cardOwner(card).avatar_url);
export const cardOwnerInitial = (card: HasJson): string => textOrEmpty(cardOwner(card).initial);
export const creatorPageOwnerId = (card: HasJson): number => jsonIntOrNull(cardOwner(card).user_id) ?? 0;

export const isCardOwner = ({ json }: HasJson): boolean => json.is_owner === true;
export const cardStatsEnabled = ({ json }: HasJson): boolean => asJsonMap(json.stats).enabled === true;

/** A size in pixels, or the usual one: with one of 0 or less there would be nothing to see. */
export function sizeOr(usual: number, value: unknown): number {
  const size = jsonDoubleOrNull(value) ?? 0;
  return size > 0 ? size : usual;
}

/** The size in which a paged card was laid out. */
export const cardCanvasWidth = ({ json }: HasJson): number => sizeOr(402, asJsonMap(json.canvas).w);
export const cardCanvasHeight = ({ json }: HasJson): number => sizeOr(874, asJsonMap(json.canvas).h);
