import type { Account } from '../accounts/account.ts';
import { Members } from '../billing/members.ts';
import { openDaysOf } from '../bookings/availability.ts';
import { Ledgers } from '../bookings/ledger.ts';
import { regionByCode } from '../catalog/regions.ts';
import { serviceAddress } from '../core/address.ts';
import { badRequest, type Json, notFound, Refusal, type ServiceContext } from '../core/area.ts';
import { openAddress, openFileAt } from '../core/picture-files.ts';
import { chinaDay } from '../core/read-fields.ts';
import { QueueBook } from '../queues/queue-book.ts';
import { pictureUrl } from '../samples/pictures.ts';
import { Follows } from '../works/follows.ts';
import { WorkBook } from '../works/work-book.ts';
import { isForMembers, kindOf } from './block-catalogue.ts';
import { statusOf } from './block-status.ts';
import { CardBook, codeOf } from './card-book.ts';
import { CardFiles, type CardPictureSize } from './card-files.ts';
import { CardHistory } from './card-history.ts';
import { type Ground, groundOfGradient, painted, unknownFilm, veilOf } from './grounds.ts';
import { cardLayouts, themeOf } from './looks.ts';
import { freeStyle } from './member-looks.ts';
import { paginate } from './pagination.ts';
import {
  blockById,
  type CardLooks,
  type CardPicture,
  reviewOf,
  type SavedBlock,
  type SavedCard,
  visibleBlocks,
} from './saved-card.ts';
import {
  type CardSources,
  hasContent,
  isShownLarge,
  isSocial,
  picturePath,
  type ShownBlock,
  showBlock,
} from './shown-blocks.ts';

/** The user id of callers without a session. */
const nobody = 0;

const avatarSizes: Readonly<Record<string, number>> = { s: 64, m: 84, l: 104 };
const disclaimer = '约拍前请先确认档期与价格。双方自行约定，Tavlo 不参与交易。';

/** Turns the cards that the editor saves into what visitors get. */
export class CardDesk {
  readonly context: ServiceContext;
  readonly book: CardBook;
  readonly history: CardHistory;
  readonly works: WorkBook;
  readonly files: CardFiles;
  readonly #follows: Follows;
  readonly members: Members;
  readonly #ledgers: Ledgers;
  readonly queues: QueueBook;

  constructor(context: ServiceContext) {
    this.context = context;
    this.book = new CardBook(context);
    this.history = new CardHistory(context, this.book);
    this.works = new WorkBook(context);
    this.files = new CardFiles(context, this.works);
    this.#follows = new Follows(context);
    this.members = new Members(context);
    this.#ledgers = new Ledgers(context);
    this.queues = new QueueBook(context);
  }

  /** The card. Throws when it is paused and the caller isn't its owner. */
  open(owner: Account, userId: number): SavedCard {
    const card = this.book.of(owner.id);
    if (card.page.visibility === 'paused' && owner.id !== userId) {
      throw new Refusal(403, 'card_paused', '这张卡片暂未公开。');
    }
    return card;
  }

  /** One of the user's own works that everybody may see, as a picture for the card. */
  ownWork(image_id: string, userId: number): CardPicture {
    if (this.files.workOf({ image_id })?.ownerId !== userId) throw badRequest('只能选择自己公开的作品。');
    return { image_id };
  }

  /** Visitors see neither pictures under review nor works that were deleted. */
  isOpen(picture: CardPicture, isOwner: boolean): boolean {
    const now = this.context.now().getTime();
    return isOwner || (this.files.isAvailable(picture) && reviewOf(picture, now) === '');
  }

  /** The address of a picture outside of blocks, such as the background; empty when it can't be shown. */
  #urlOf(picture: CardPicture | undefined, isOwner: boolean, size: CardPictureSize = 'standard'): string {
    if (!picture || !this.isOpen(picture, isOwner)) return '';
    if ('file' in picture) return openAddress(picture.file);
    const work = this.files.workOf(picture);
    return work ? pictureUrl(work.picture.id, size) : '';
  }

  #statusOf(block: SavedBlock, owner: Account, { today, isAvailable }: CardSources) {
    const now = this.context.now().getTime();
    return statusOf(block, { now, today, isMember: this.members.isMember(owner.id), isAvailable });
  }

  /** All blocks as their owner's editor draws them, with the state of each. */
  describeForEditor(owner: Account): Json[] {
    const sources = this.#sources(owner, owner.id);
    return this.book
      .of(owner.id)
      .blocks.map((block) => ({ ...showBlock(block, sources), ...this.#statusOf(block, owner, sources) }));
  }

  /** The blocks that visitors see. Those without the content or picture that they need are left out. */
  #publicBlocks(card: SavedCard, owner: Account, sources: CardSources): SavedBlock[] {
    return visibleBlocks(card).filter((block) => {
      const { url_blocked, member_hidden } = this.#statusOf(block, owner, sources);
      const isBare = kindOf(block.block_type)?.slots && !block.pictures.some(sources.isOpen);
      return !url_blocked && !member_hidden && !isBare && hasContent(block, sources);
    });
  }

  #sources(owner: Account, userId: number): CardSources {
    const works = this.works.madeBy(owner.id, 0).sort((a, b) => b.createdAt - a.createdAt);
    return {
      ownerName: owner.handle,
      isOwner: owner.id === userId,
      today: chinaDay(this.context.now()),
      works,
      worksInQueue: (id) => {
        const queue = this.queues.ownedBy(owner.id).find(({ queue_id }) => queue_id === id);
        return queue ? this.queues.worksIn(queue).filter(({ state }) => state === 'public') : [];
      },
      isAvailable: (picture) => this.files.isAvailable(picture),
      ratioOf: (picture) => this.files.ratioOf(picture),
      isOpen: (picture) => this.isOpen(picture, owner.id === userId),
      openDays: (first, last) =>
        new Map(openDaysOf(this.#ledgers.of(owner.id), first, last).map(({ day, state }) => [day, state])),
    };
  }

  /** The card as others see it: without a membership it has free looks. */
  #shownStyle(owner: Account, saved: SavedCard): SavedCard {
    return this.members.isMember(owner.id) ? saved : { ...saved, ...freeStyle(saved).style };
  }

  /** The texts of the preview that chats show for a link to the card. */
  shareTextsOf(owner: Account): { title: string; description: string } {
    const { share, headline } = this.#shownStyle(owner, this.book.of(owner.id)).page;
    return {
      title: share.title || owner.displayName || owner.handle,
      description: share.description || headline,
    };
  }

  /** The card as others see it, even while it is paused, and the readers of its blocks' pictures. */
  describeForOthers(owner: Account) {
    const saved = this.book.of(owner.id);
    const sources = this.#sources(owner, nobody);
    const picturesOf = ({ id }: ShownBlock) => {
      const block = blockById(saved, id);
      const open = block?.pictures.filter(sources.isOpen) ?? [];
      return open.map((picture) => async () => {
        const size = isShownLarge(block!, picture, sources) ? 'high' : 'standard';
        // A picture that was deleted meanwhile leaves its place empty.
        return (await this.files.bytesOf(picture, size).catch(() => undefined))?.content;
      });
    };
    return { card: this.describe(owner, nobody, saved), picturesOf };
  }

  describe(owner: Account, userId: number, saved: SavedCard = this.open(owner, userId)) {
    const card = this.#shownStyle(owner, saved);
    const { page, looks } = card;
    const sources = this.#sources(owner, userId);
    const shown = this.#publicBlocks(card, owner, sources).map((block) => ({
      block,
      shown: showBlock(block, sources),
    }));
    const blocks = shown.filter(({ block }) => !isSocial(block)).map((one) => one.shown);
    const isOwner = owner.id === userId;
    const works = sources.works.slice(0, 3).map(({ id }) => ({ image_id: id }));
    // In most looks the covers share the card's width, and the standard size is sharp enough.
    const coverSize = page.layout === 'magazine' || works.length === 1 ? 'high' : 'standard';
    // For an owner without published works, the covers are pictures from the card's blocks.
    const onCard = shown.flatMap(({ block }) =>
      block.pictures
        .filter((one) => !('platform' in one) && this.isOpen(one, isOwner))
        .map((one) => picturePath(owner.handle, block, one)),
    );
    const layout = cardLayouts.find(({ key }) => key === page.layout);
    return {
      is_owner: isOwner,
      ics: true,
      short_url: `${serviceAddress}/c/${codeOf(owner.id)}`,
      card_url: `${serviceAddress}/u/${encodeURIComponent(owner.handle)}`,
      disclaimer,
      stats: { enabled: true },
      brand: { show: looks.show_brand, image_url: '' },
      follow: { visible: !isOwner, own: isOwner, is_following: this.#follows.isFollowing(userId, owner.id) },
      canvas: { w: 402, h: 874 },
      owner: describeOwner(owner),
      header: {
        ...page.header,
        avatar: describeAvatar(page.header.avatar as Json | undefined),
        headline: page.headline,
        bio: page.bio,
        member_badge: this.members.isMember(owner.id),
        cover_images:
          works.length > 0 ? works.map((one) => this.#urlOf(one, isOwner, coverSize)) : onCard.slice(0, 3),
      },
      theme: this.#describeTheme(card, isOwner),
      layout: { key: page.layout, ...(layout?.paging && { mode: 'paged', ...layout.paging }) },
      ...(layout?.paging && { pagination: { pages: paginate(blocks, page.layout) } }),
      ...(page.layout === 'polaroid' && {
        polaroid_works: works.slice(0, 2).map((one) => this.#urlOf(one, isOwner)),
      }),
      intro: this.#describeIntro(card),
      socials: shown.filter(({ block }) => isSocial(block)).map((one) => one.shown),
      blocks,
    };
  }

  #describeTheme({ page, looks }: SavedCard, isOwner: boolean): Json {
    const { kind, picture } = page.background;
    const theme = themeOf(page);
    const { gradient } = (page.page_style.background ?? {}) as { gradient?: Json };
    const own = kind === 'gradient' ? gradient : undefined;
    const url = kind === 'image' ? this.#urlOf(picture, isOwner, 'high') : '';
    const cover = this.#coverOf(looks, url ? picture : undefined);
    const ground = cover ?? (own && groundOfGradient(own, page.text_color));
    const veil = ground ? veilOf(ground) : '';
    const isMoving = looks.motion_bg !== '';
    // The owner can choose the film again, but visitors are told of it only while it plays.
    const isFilm = looks.motion_bg === 'video';
    const layers = own
      ? [{ type: 'linear', ...own }]
      : [...theme.layers, ...(url ? [{ type: 'image', url, fit: 'cover', x: 50, y: 50 }] : [])];
    if (veil && !isMoving) layers.push({ type: 'solid', color: veil });
    return {
      dark: ground?.isDark ?? theme.dark,
      // The owner chose the colour for a theme or a gradient, not for a picture or film over it.
      text_color: cover ? '' : page.text_color,
      card_opacity: page.card_opacity,
      block_gap: 12,
      background: { layers },
      motion: {
        type: looks.motion_bg,
        video_url: isFilm ? looks.motion_video_url : '',
        poster_url: isFilm ? looks.motion_poster_url : '',
        veil: isMoving ? veil : '',
      },
    };
  }

  /** The film, animation or picture that covers the theme; `undefined` when there is none. */
  #coverOf({ motion_bg, motion_poster_url }: CardLooks, picture?: CardPicture): Ground | undefined {
    if (motion_bg === '') return picture && this.files.groundOf(picture);
    const frame = { file: openFileAt(motion_poster_url) };
    return painted[motion_bg] ?? this.files.groundOf(frame) ?? unknownFilm;
  }

  #describeIntro({ looks }: SavedCard): Json {
    const { intro_type: type, intro_duration: duration } = looks;
    if (type === 'video') {
      return {
        type,
        src: looks.intro_video_url,
        // Only the background film has a still picture: it serves here if the intro is the same film.
        poster_url: looks.intro_video_url === looks.motion_video_url ? looks.motion_poster_url : '',
        fit: 'cover',
        duration,
      };
    }
    if (type !== 'photo') return type === 'layout' ? { type } : {};
    const work = this.files.workOf({ image_id: looks.intro_image_id });
    return {
      type,
      src: work ? pictureUrl(work.picture.id, 'high') : '',
      fit: 'cover',
      x: 50,
      y: 50,
      duration,
    };
  }

  /** The block with that id, as far as the caller may see it: owners see hidden and earlier ones too. */
  blockOf(owner: Account, userId: number, id: number): SavedBlock {
    const block = blockById(this.open(owner, userId), id);
    if (owner.id === userId) {
      const own = block ?? this.history.blockOf(userId, id);
      if (own) return own;
    } else if (block?.enabled && (this.members.isMember(owner.id) || !isForMembers(block.block_type))) {
      return block;
    }
    throw notFound();
  }
}

function describeOwner({ id, handle, displayName, avatarUrl, regions, regionsPublic }: Account): Json {
  return {
    user_id: id,
    username: handle,
    display_name: displayName,
    avatar_url: avatarUrl,
    initial: [...(displayName || handle)][0]?.toUpperCase() ?? '',
    regions: (regionsPublic ? regions : []).map((code) => regionByCode(code)?.short).join('、'),
  };
}

const describeAvatar = ({ shape, size }: Json = {}): Json => ({
  shape,
  size: avatarSizes[String(size)] ?? 84,
});
