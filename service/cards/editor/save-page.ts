/*
 * Applies a change request to a card's page and looks. savePage works on a copy: it runs the saver
 * of each known key that the request holds, checks that someone without a membership adds no look
 * reserved for members, and only then puts the copy on the card. A saver reads the raw body,
 * throws on a bad value and writes into the shared copy, so later savers see what earlier ones
 * did. Nothing is stored here beyond the card object passed in.
 */
import { isJsonObject } from '../../../src/values/json.ts';
import { badRequest, type Json, Refusal } from '../../core/area.ts';
import { readTrimmed, wholeOf } from '../../core/read-fields.ts';
import { isLonger, textsOf, trimmed } from '../../core/values.ts';
import { buttonPresets, cardLayouts, cardThemes, themeOf } from '../looks.ts';
import { type CardStyle, freeStyle } from '../member-looks.ts';
import type { SavedCard } from '../saved-card.ts';

/** Lays a change over what is there, key by key; lists are replaced whole, and null takes a key away. */
export function merge(old: unknown, change: Json): Json {
  // A value that isn't an object counts as empty, and the copy leaves the old one untouched. So
  // {a: {b: 1, c: 2}} changed by {a: {b: null, d: 3}} gives {a: {c: 2, d: 3}}.
  const merged: Json = isJsonObject(old) ? { ...old } : {};
  for (const [key, value] of Object.entries(change)) {
    if (value === null) delete merged[key];
    else merged[key] = isJsonObject(value) ? merge(merged[key], value) : value;
  }
  return merged;
}

const mapOf = (value: unknown): Json => {
  if (!isJsonObject(value)) throw badRequest('请求格式不正确。');
  return value;
};

export const membershipRequired = (message: string) => new Refusal(403, 'membership_required', message);

function oneOf<const T>(value: unknown, choices: readonly T[]): T {
  const choice = choices.find((one) => one === value);
  // Tested against undefined because false and the empty string are valid choices in some lists.
  // Matching is strict: the text '1' isn't the number 1.
  if (choice === undefined) throw badRequest('选项不正确，请重新选择。');
  return choice;
}

interface Change extends CardStyle {
  readonly body: Json;
  /** Throws unless the work may be the card's intro. */
  readonly checkWork: (id: string) => void;
}

/** What each key of a change does, in this order. */
const savers: Readonly<Record<string, (change: Change) => void>> = {
  headline: ({ page, body }) => {
    page.headline = readTrimmed(body, 'headline', '一句话身份', 30);
  },
  bio: ({ page, body }) => {
    page.bio = readTrimmed(body, 'bio', '简介', 360);
  },
  header: ({ page, body }) => {
    const header = mapOf(body.header);
    const tags = textsOf(header.tags);
    if (tags.length > 5) throw badRequest('身份小标签最多 5 个。');
    // Long tags that the card has already may be sent again; only new ones are held to 12
    // characters.
    const known = textsOf(page.header.tags);
    if (tags.some((tag) => isLonger(tag, 12) && !known.includes(tag))) {
      throw badRequest('每个小标签最多 12 个字。');
    }
    // Without tags in the request the key is left out, so merge keeps the stored ones.
    page.header = merge(page.header, { ...header, ...(header.tags !== undefined && { tags }) });
  },
  layout: ({ page, body }) => {
    // Read before the layout changes, so that a background that doesn't follow can keep the theme
    // it had.
    const former = themeOf(page).id;
    page.layout = oneOf(
      body.layout,
      cardLayouts.map(({ key }) => key),
    );
    const { kind } = page.background;
    if (kind === 'gradient' || kind === 'image') return;
    // Only themes get this far: a picture or gradient of the owner's stays behind every layout.
    page.background = body.background_follow
      ? { kind: 'follow', theme: '' }
      : { kind: 'theme', theme: former };
    if (body.background_follow) page.text_color = '';
  },
  background_theme: ({ page, body }) => {
    const theme = oneOf(
      body.background_theme,
      cardThemes.map(({ id }) => id),
    );
    page.background = { kind: 'theme', theme };
    page.text_color = '';
  },
  text_color: ({ page, body }) => {
    const color = trimmed(body.text_color);
    // Empty, which clears the colour, or six or eight hex digits: #12ab9F passes, #fff doesn't.
    if (!/^(#[\da-f]{6}([\da-f]{2})?)?$/i.test(color)) throw badRequest('颜色不正确。');
    page.text_color = color;
  },
  page_style: ({ page, body }) => {
    const { background, button_preset } = mapOf(body.page_style);
    if (button_preset !== undefined) {
      oneOf(
        button_preset,
        buttonPresets.map(({ code }) => code),
      );
    }
    page.page_style = merge(page.page_style, mapOf(body.page_style));
    if (isJsonObject(background) && background.type === 'gradient') {
      page.background = { kind: 'gradient', theme: themeOf(page).id };
      page.text_color = '';
    }
  },
  motion_bg: ({ looks, body }) => {
    looks.motion_bg = oneOf(body.motion_bg, ['', 'flow', 'stars', 'video']);
    if (looks.motion_bg === 'video' && !looks.motion_video_url) throw badRequest('请先上传视频。');
  },
  // Has to run before intro_type, which needs the image: a request can then choose a work and the
  // type photo together.
  intro_image_id: ({ looks, body, checkWork }) => {
    looks.intro_image_id = trimmed(body.intro_image_id);
    checkWork(looks.intro_image_id);
  },
  intro_type: ({ looks, body }) => {
    looks.intro_type = oneOf(body.intro_type, ['', 'none', 'layout', 'photo', 'video']);
    if (looks.intro_type === 'video' && !looks.intro_video_url) throw badRequest('请先上传视频。');
    if (looks.intro_type === 'photo' && !looks.intro_image_id) throw badRequest('请先选择一张作品。');
  },
  intro_duration: ({ looks, body }) => {
    looks.intro_duration = oneOf(wholeOf(body.intro_duration), [1, 2]);
  },
  card_opacity: ({ page, body }) => {
    const opacity = Number(body.card_opacity);
    // Written as a negated range so that NaN, from a text like abc, is refused too.
    if (!(opacity >= 0.55 && opacity <= 1)) throw badRequest('通透度不正确。');
    page.card_opacity = opacity;
  },
  show_brand: ({ looks, body }) => {
    looks.show_brand = oneOf(body.show_brand, [true, false]);
  },
  visibility: ({ page, body }) => {
    page.visibility = oneOf(body.visibility, ['public', 'unlisted', 'paused']);
  },
  share: ({ page, body }) => {
    const share = mapOf(body.share);
    page.share = {
      title: readTrimmed({ ...page.share, ...share }, 'title', '分享标题', 60),
      description: readTrimmed({ ...page.share, ...share }, 'description', '分享描述', 140),
    };
  },
};

/** Takes over settings and looks, all of them or none, and tells when the background has changed with them. */
export function savePage(
  card: SavedCard,
  body: Json,
  isMember: boolean,
  checkWork: Change['checkWork'],
): Json {
  // A saver may throw halfway; the card itself then still has its old state.
  const { page, looks } = structuredClone({ page: card.page, looks: card.looks });
  for (const [key, save] of Object.entries(savers)) {
    if (body[key] !== undefined) save({ page, looks, body, checkWork });
  }
  if (!isMember) {
    // What a card has kept from a membership that has ended may stay.
    const kept = freeStyle(card).replaced;
    // Looks are compared as whole texts, so another look of a kind already kept is still refused.
    const wanted = freeStyle({ page, looks }).replaced.filter((look) => !kept.includes(look));
    const kinds = wanted.map((look) => look.split('：')[0]).join('、');
    if (kinds) throw membershipRequired(`会员外观（${kinds}）开通会员后才能保存。`);
  }
  // Must be read before Object.assign replaces card.page, or both themes would be the same.
  const from = themeOf(card.page).id;
  const hasFollowed =
    body.background_follow && page.background.kind === 'follow' && themeOf(page).id !== from;
  Object.assign(card, { page, looks });
  return hasFollowed ? { background_followed: { from } } : {};
}
