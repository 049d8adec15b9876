import type { Account } from '../accounts/account.ts';
import type { Tag } from '../catalog/tags.ts';
import { samplePictures } from '../samples/pictures.ts';
import { lightingPlanUrl } from './diagrams.ts';
import type { Follow } from './follows.ts';
import { mix } from './mix.ts';
import { newPictureId, type SampleView } from './picture.ts';
import type { Place } from './places.ts';
import { specialWorks } from './special-works.ts';
import type { Deed, Work } from './work.ts';

const hour = 60 * 60_000;
const day = 24 * hour;

const demo = 1001;
const restricted = 1005;
const member = 1010;
const formerMember = 1011;
const creators = [demo, 1101, 1102, 1103, 1104, 1105];
/**
 * The creator of each picture in the first round, by index. In each further round the next creator has it.
 */
const firstCreators = [2, 5, 2, 1, 2, 1, 3, 3, 0, 3, 3, 4, 4, 1, 1, 2, 2, 5, 5, 0, 2, 3, 4, 1, 3, 5];
/** Pictures whose works have a file of 8000 pixels too. */
const keptWhole = ['雪山湖', '漓江晨雾', '月下持剑', '一整条江岸'];
const originalEdge = 8000;
/**
 * What each round shows of the pictures, so that no two works look the same. Less than three quarters of a side
 * would be soft. The first round shows them whole.
 */
const views: readonly (SampleView | undefined)[] = [
  undefined,
  { left: 0, top: 0, share: 1, isMirrored: true },
  { left: 0.125, top: 0.25, share: 0.75, isMirrored: false },
  { left: 0.25, top: 0, share: 0.75, isMirrored: true },
  { left: 0.25, top: 0.25, share: 0.75, isMirrored: true },
  { left: 0.25, top: 0, share: 0.75, isMirrored: false },
  { left: 0, top: 0.125, share: 0.75, isMirrored: false },
];
const poses = ['正面', '侧身', '回眸', '席地', '台阶', '奔跑', '转身'];

interface Sources {
  readonly count: number;
  readonly now: number;
  readonly tags: readonly Tag[];
  readonly places: readonly Place[];
  readonly accounts: readonly Account[];
}

/** As many public works as wanted, the newest first; behind them some in other states. */
export function sampleWorks(sources: Sources): Work[] {
  const works = Array.from({ length: sources.count }, (_, index) => create(sources, index));
  const pending = sources.places.find((place) => place.pending);
  for (const work of works) {
    const isBest = work.title === '月下持剑';
    const share = isBest ? 0.9 : 0.04 + 0.5 * mix(work.id, 0) ** 2;
    work.likes.push(...deeds(sources, work, share, 1));
    work.favorites.push(...deeds(sources, work, share / 3, 2));
    work.views.push(...deeds(sources, work, 0.1, 3));
    Object.assign(work, specialWorks[work.title]);
    if (isBest && pending) work.placeId = pending.place_id;
  }
  const special = (id: number, index: number, ownerId: number, change: Partial<Work>) =>
    works.push({ ...create(sources, index), id: String(id), ownerId, ...change });
  const liked = [{ userId: demo, at: sources.now - 3 * day }];
  special(202609190001, 12, demo, { title: '还没审完的花', state: 'in_review' });
  special(202609190002, 10, restricted, { state: 'taken_down', likes: liked, favorites: [...liked] });
  special(202609190003, 21, restricted, { state: 'taken_down' });
  special(202609190004, 9, restricted, { picture: create(sources, 9 + 6 * samplePictures.length).picture });
  // Libraries: one of two pages, and one that is about to be deleted.
  for (let place = 0; place < 34; place++) {
    const ownerId = place < 30 ? member : formerMember;
    const { picture } = create(sources, 60 + place, true);
    special(202609190101 + place, 60 + place, ownerId, { state: 'private', picture });
  }
  return works;
}

function create({ count, now, tags, places }: Sources, index: number, isWhole = false): Work {
  const round = Math.floor(index / samplePictures.length);
  const place = index % samplePictures.length;
  const { id: sample, width, height, title, scene, style, characters } = samplePictures[place]!;
  const cast = index % 4 === 3 ? characters.slice(0, 2) : [characters[round % characters.length]!];
  const view = views[round % views.length];
  const hasOriginal = isWhole || keptWhole.includes(title);
  const scale = hasOriginal ? originalEdge / Math.max(width, height) : (view?.share ?? 1);
  const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
  const known = places.filter((one) => !one.pending);
  const names = [...cast, scene, poses[index % poses.length]!, style];
  return {
    id: String(202609180001 + index),
    ownerId: creators[(firstCreators[place]! + round) % creators.length]!,
    createdAt: Math.floor(now - 2 * hour - 280 * day * (index / count) ** 2),
    title: round === 0 ? title : `${title} ${round + 1}`,
    state: 'public',
    picture: {
      id: newPictureId(),
      sample,
      ...size,
      ...(view && { view }),
      ...(hasOriginal && { hasOriginal }),
    },
    tags: names.flatMap((name) => tags.find((one) => one.name_zh === name)?.tag_id ?? []),
    placeId: index % 3 === 0 ? known[(index / 3) % known.length]!.place_id : null,
    lightingUrl: index % 6 === 2 ? lightingPlanUrl : '',
    params: null,
    areParamsPublic: true,
    pose: null,
    likes: [],
    favorites: [],
    views: [],
  };
}

/** The demo account and those whom nobody can sign in as. All others start without likes and favourites. */
const sampleAudience = (accounts: readonly Account[]): number[] =>
  accounts.filter((one) => one.id === demo || one.password === null).map(({ id }) => id);

/** The likes or views of a `share` of the audience, most of them soon after the work was published. */
function deeds(sources: Sources, { id, ownerId, createdAt }: Work, share: number, seed: number): Deed[] {
  const { accounts, now } = sources;
  return sampleAudience(accounts)
    .filter((userId) => userId !== ownerId && mix(`${id} ${userId}`, seed) < share)
    .map((userId) => {
      const wait = mix(`${userId} ${id}`, seed) ** 2;
      return { userId, at: Math.floor(createdAt + (now - createdAt) * wait) };
    });
}

/** Who follows a creator. The demo account and 云栖 follow each other, as do all who share queues. */
export function sampleFollows(accounts: readonly Account[], now: number): Follow[] {
  const follows = (userId: number, creator: number) => {
    if (userId === demo) return creator === 1101 || creator === 1104;
    return (userId === 1101 && creator === demo) || mix(`${userId} ${creator}`, 4) < 0.3;
  };
  const partners = [
    { userId: demo, followedId: member, at: now - 40 * day },
    { userId: member, followedId: demo, at: now - 40 * day },
  ];
  const audience = sampleAudience(accounts).flatMap((userId) =>
    creators
      .filter((creator) => creator !== userId && follows(userId, creator))
      .map((followedId) => {
        const age =
          followedId === demo && userId === 1101 ? hour : 90 * day * mix(`${followedId} ${userId}`, 5);
        return { userId, followedId, at: Math.floor(now - age) };
      }),
  );
  return [...audience, ...partners];
}
