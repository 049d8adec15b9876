import { randomBytes } from 'node:crypto';
import type { Account } from '../accounts/account.ts';
import type { Tag } from '../catalog/tags.ts';
import { samplePictures } from '../samples/pictures.ts';
import type { Follow } from './follows.ts';
import { lightingPlanUrl } from './lighting-plan.ts';
import { mix } from './mix.ts';
import type { Place } from './places.ts';
import type { Deed, Work } from './work.ts';

const hour = 60 * 60_000;
const day = 24 * hour;

const demo = 1001;
const restricted = 1005;
const creators = [demo, 1101, 1102, 1103, 1104, 1105];
/** Whose each picture is at first. In each further round the next creator has it: theirs differ. */
const firstCreators = [2, 5, 2, 1, 2, 1, 3, 3, 0, 3, 3, 4, 4, 1, 1, 2, 2, 5, 5, 0, 2, 3, 4, 1, 3, 5];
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
  for (const work of works) {
    const share = work.title === '月下持剑' ? 0.9 : 0.04 + 0.5 * mix(work.id, 0) ** 2;
    work.likes.push(...deeds(sources, work, share, 1));
    work.favorites.push(...deeds(sources, work, share / 3, 2));
    work.views.push(...deeds(sources, work, 0.1, 3));
    if (work.title === '月下持剑') Object.assign(work, guidance);
    if (work.title === '湖面初亮') Object.assign(work, { isUnmeasured: true });
  }
  const special = (id: number, index: number, ownerId: number, change: Partial<Work>) =>
    works.push({ ...create(sources, index), id: String(id), ownerId, ...change });
  const liked = [{ userId: demo, at: sources.now - 3 * day }];
  special(202609190001, 12, demo, { title: '还没审完的花', state: 'in_review' });
  special(202609190002, 10, restricted, { state: 'taken_down', likes: liked, favorites: [...liked] });
  special(202609190003, 21, restricted, { state: 'taken_down' });
  special(202609190004, 9, restricted, {});
  return works;
}

function create({ count, now, tags, places }: Sources, index: number): Work {
  const round = Math.floor(index / samplePictures.length);
  const place = index % samplePictures.length;
  const { id: sample, width, height, title, scene, style, characters } = samplePictures[place]!;
  const cast = index % 4 === 3 ? characters.slice(0, 2) : [characters[round % characters.length]!];
  const names = [...cast, scene, poses[index % poses.length]!, style];
  return {
    id: String(202609180001 + index),
    ownerId: creators[(firstCreators[place]! + round) % creators.length]!,
    createdAt: Math.floor(now - 2 * hour - 280 * day * (index / count) ** 2),
    title: round === 0 ? title : `${title} ${round + 1}`,
    state: 'public',
    // Nobody guesses the address of a picture that isn't public.
    picture: { id: randomBytes(12).toString('base64url'), sample, width, height },
    tags: names.flatMap((name) => tags.find((one) => one.name_zh === name)?.tag_id ?? []),
    placeId: index % 3 === 0 ? places[(index / 3) % places.length]!.place_id : null,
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

/** Of the audience that share comes at some time, most of them soon after the work has appeared. */
function deeds(sources: Sources, { id, ownerId, createdAt }: Work, share: number, seed: number): Deed[] {
  const { accounts, now } = sources;
  return sampleAudience(accounts)
    .filter((userId) => userId !== ownerId && mix(`${id} ${userId}`, seed) < share)
    .map((userId) => {
      const wait = mix(`${userId} ${id}`, seed) ** 2;
      return { userId, at: Math.floor(createdAt + (now - createdAt) * wait) };
    });
}

/** Who follows a creator. The demo account and 云栖 follow each other. */
export function sampleFollows(accounts: readonly Account[], now: number): Follow[] {
  const follows = (userId: number, creator: number) => {
    if (userId === demo) return creator === 1101 || creator === 1104;
    return (userId === 1101 && creator === demo) || mix(`${userId} ${creator}`, 4) < 0.3;
  };
  return sampleAudience(accounts).flatMap((userId) =>
    creators
      .filter((creator) => creator !== userId && follows(userId, creator))
      .map((followedId) => {
        const age =
          followedId === demo && userId === 1101 ? hour : 90 * day * mix(`${followedId} ${userId}`, 5);
        return { userId, followedId, at: Math.floor(now - age) };
      }),
  );
}

const guidance: Partial<Work> = {
  params: {
    lines: ['Sony A7M4 · 85mm F1.4', '1/200s · f/2.0 · ISO 400'],
    camera: 'Sony A7M4',
    lens: '85mm F1.4',
  },
  pose: {
    summary: '背光剪影，剑尖点地，重心在后脚。',
    steps: ['侧身站在圆形灯箱前，离灯箱两步。', '右手持剑，剑尖轻轻点地。', '下巴收一点，看向剑的方向。'],
    start: '先站稳，再抬剑。',
    note: '对着灯箱测光，人物自然成为剪影。',
    warning: '道具剑不要对着人。',
  },
};
