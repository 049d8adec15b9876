/*
 * Builds the JSON from which the editor draws itself: page settings, looks, the catalogue of
 * blocks, filters, fonts and the blocks as saved. describeEditor loads the card and the public
 * works once and hands them to the smaller describers, which only read them. The blocks appear
 * twice, in their saved form for editing and as desk.describeForEditor gives them for the app
 * preview.
 */
import { tagsOf } from '../../catalog/tags.ts';
import type { Json } from '../../core/area.ts';
import { pictureUrl } from '../../samples/pictures.ts';
import type { Work } from '../../works/work.ts';
import { describeCatalogue } from '../block-catalogue.ts';
import { bodyLines } from '../block-lines.ts';
import { cardFonts } from '../card-fonts.ts';
import { buttonPresets, memberFonts, themeOf } from '../looks.ts';
import { platforms } from '../platforms.ts';
import { pictureTextsOf, reviewOf, type SavedBlock, type SavedCard } from '../saved-card.ts';
import { isSocial } from '../shown-blocks.ts';
import type { CardDesk } from '../shown-card.ts';

/** How many works the editor offers for the card's intro. */
const mostOpeners = 12;

const describeBlock = (block: SavedBlock): Json => {
  const { block_id, block_type, config, content, enabled, pictures } = block;
  // These images are spread last below and so replace config.images. A block whose pictures are
  // gone but whose config still has an images entry takes this path too, so the raw entry isn't
  // sent.
  const images = pictures.length > 0 || config.images ? { images: pictureTextsOf(block) } : {};
  const body = content.body as { blocks?: Json[] } | undefined;
  // Where only the formatted text is known, the plain one comes of it.
  const text = config.text === undefined && body?.blocks ? { text: bodyLines(body.blocks).join('\n') } : {};
  return {
    block_id,
    block_type,
    config: { ...config, ...text, ...images },
    content,
    enabled,
    social: isSocial(block),
  };
};

export const thumbOf = ({ id, picture }: Work): Json => ({
  image_id: id,
  thumb_url: pictureUrl(picture.id, 'thumb'),
});

/** A user's public works, the newest first. */
export const publicWorksOf = ({ works }: CardDesk, userId: number): Work[] =>
  works.madeBy(userId, 0).sort((a, b) => b.createdAt - a.createdAt);

/** The tags and collections to which a wall of works can be limited. */
function describeFilters({ context, queues }: CardDesk, works: readonly Work[], userId: number): Json {
  // Tags without a work are left out, so no offered filter leads to an empty wall. The counts
  // cover public works only, as that is the list passed in.
  const tags = tagsOf(context.store).flatMap(({ tag_id, name }) => {
    const count = works.filter((work) => work.tags.includes(tag_id)).length;
    return count > 0 ? [{ tag_id, name, count }] : [];
  });
  return { tags, queues: queues.ownedBy(userId).map(({ queue_id, name }) => ({ queue_id, name })) };
}

function describeSettings({ page }: SavedCard, now: number): Json {
  // Background, header and text colour are taken out so that the rest can be spread unchanged.
  // Header and background come back below in a derived form; the text colour does not.
  const { background, text_color: _color, header, ...settings } = page;
  const { kind, picture } = background;
  return {
    ...settings,
    header: { ...header, headline: page.headline, bio: page.bio },
    background_review_pending: kind === 'image' && !!picture && reviewOf(picture, now) === 'pending',
    background_state: {
      kind,
      effective_theme: themeOf(page).id,
      segment: kind === 'follow' ? 'theme' : kind,
    },
  };
}

/** Everything that the editor opens with. */
export function describeEditor(desk: CardDesk, userId: number): Json {
  const { book, context, members } = desk;
  const owner = book.ownerById(userId);
  const card = book.of(userId);
  // The order matters here: the intro candidates are the first twelve of this list, hence the
  // newest.
  const works = publicWorksOf(desk, userId);
  // It also decides member_expired below: that is true only for a user who is no member now but
  // for whom members.until still returns something.
  const isMember = members.isMember(userId);
  return {
    username: owner.handle,
    member_allowed: isMember,
    page: describeSettings(card, context.now().getTime()),
    looks: { ...card.looks, member_expired: !isMember && members.until(userId) !== undefined },
    block_catalog: describeCatalogue(),
    platforms: platforms.map(({ code, label, accent }) => ({ code, label, accent })),
    works_filters: describeFilters(desk, works, userId),
    button_presets: buttonPresets,
    fonts: cardFonts.map(({ code, label }) => ({
      code,
      label,
      tier: memberFonts.includes(code) ? 'member' : 'free',
    })),
    intro_candidates: works.slice(0, mostOpeners).map(thumbOf),
    card_video: { available: true },
    blocks: card.blocks.map(describeBlock),
    app_blocks: desk.describeForEditor(owner),
  };
}
