import { appVersion } from '../../src/net/app-version.ts';
import { pictureUrl } from '../samples/pictures.ts';
import { type Account, type AccountFields, newAccount } from './account.ts';
import { currentAgreements } from './agreements.ts';
import { type StoredPassword, storePasswordAtOnce } from './passwords.ts';
import type { Device, Session } from './sessions.ts';

const day = 24 * 60 * 60 * 1000;

/** The account to try the app with. All other sample accounts have the same password. */
export const demoAccount = { account: '13800138000', password: 'tavlo-demo-2026' } as const;

const avatar = (work: number) => pictureUrl(String(202609180000 + work), 'thumb');

let stored: StoredPassword | undefined;

const mainland = (number: string) => ({ dial: '86', number });

const [firstMember, firstCreator] = [1001, 1101];

/** Whether it is one of the sample accounts that somebody can sign in to. */
export const isSampleMember = ({ id }: Account) => id < firstCreator;

/** Accounts in every state that the service knows, and the creators of the sample works. */
export function sampleAccounts(now: number): Account[] {
  stored ??= storePasswordAtOnce(demoAccount.password);
  const password = stored;
  const members: AccountFields[] = [
    {
      handle: 'linxia',
      displayName: '林夏',
      avatarUrl: avatar(9),
      phone: mainland(demoAccount.account),
      email: 'linxia@example.com',
      gender: 'female',
      bio: '漫展与外景摄影，常驻杭州。约拍请看档期。',
      identities: ['photographer', 'retoucher'],
      regions: ['330100', '310100'],
    },
    { handle: 'xinren01', phone: mainland('13800138001'), profileDone: false },
    {
      handle: 'chengyue',
      displayName: '程越',
      phone: mainland('13800138002'),
      agreed: { ...currentAgreements(), terms: '2025.06' },
    },
    { handle: 'dayang88', displayName: '大洋', phone: mainland('13800138003'), banned: true },
    {
      handle: 'heguang',
      displayName: '和光',
      phone: mainland('13800138004'),
      restrictions: [
        { eventId: 9101, feature: 'upload', label: '上传作品', expiresAt: now + 7 * day },
        { eventId: 9102, feature: 'report', label: '举报', expiresAt: null },
      ],
    },
    {
      handle: 'gubei07',
      displayName: '顾北',
      phone: mainland('13800138005'),
      deletionAskedAt: now - 3 * day,
    },
    {
      handle: 'victoria852',
      displayName: '维港阿乐',
      phone: { dial: '852', number: '51230006' },
      email: 'harbour@example.com',
    },
    { handle: 'mailonly', displayName: '小满', email: 'xiaoman@example.com' },
    { handle: 'studio99', displayName: '九号影棚', phone: mainland('13800138008') },
    // A member, one whose membership has run out, and one without credits: see billing/samples.ts.
    { handle: 'xingye24', displayName: '星野', phone: mainland('13800138009') },
    { handle: 'jiuyue09', displayName: '九月', phone: mainland('13800138010') },
    { handle: 'qingkong', displayName: '晴空', phone: mainland('13800138011') },
    // Has answered the questions before the first upload when none was about the photos' location.
    {
      handle: 'yuanshan',
      displayName: '远山',
      phone: mainland('13800138012'),
      preferences: { uploadPromptSeen: true },
    },
    // Four members: one whose membership ends in a few days, one with automatic payments, one with those at
    // an old price, and one with a charge under way: see billing/samples.ts.
    { handle: 'muyun', displayName: '暮云', phone: mainland('13800138013') },
    { handle: 'changfeng', displayName: '长风', phone: mainland('13800138014') },
    { handle: 'laojie', displayName: '老街', phone: mainland('13800138015') },
    { handle: 'chenwu', displayName: '晨雾', phone: mainland('13800138016') },
  ];
  const creators: Partial<Account>[] = [
    {
      handle: 'yunqi',
      displayName: '云栖',
      avatarUrl: avatar(4),
      bio: '只拍日出前后一小时。',
      regions: ['530100'],
    },
    {
      handle: 'shanlan',
      displayName: '山岚',
      avatarUrl: avatar(17),
      bio: '高山与星空。',
      regions: ['510100'],
    },
    {
      handle: 'nightbus',
      displayName: '末班车',
      avatarUrl: avatar(8),
      bio: '城市夜色。',
      regions: ['310100'],
    },
    {
      handle: 'qingtuan',
      displayName: '青团子',
      avatarUrl: avatar(12),
      bio: '花和光。',
      regions: ['320500'],
    },
    {
      handle: 'haifeng',
      displayName: '海风来信',
      avatarUrl: avatar(2),
      bio: '海边长大。',
      regions: ['350200'],
    },
  ];
  /** Who looks at all the works. */
  const audience = ['晚风', '晨星', '山雨', '海盐', '白露', '青柠', '松果', '云朵', '夏夜', '初雪'].flatMap(
    (name) => ['同学', '不睡觉', '在路上', '的相机', '先生', '小姐'].map((more) => `${name}${more}`),
  );
  const started = (age: number) => now - age * day;
  return [
    ...members.map((fields, index) =>
      newAccount(firstMember + index, started(400 - index), { password, ...fields }),
    ),
    ...creators.map((fields, index) =>
      newAccount(firstCreator + index, started(300 - index), { identities: ['photographer'], ...fields }),
    ),
    ...audience.map((displayName, index) =>
      newAccount(1201 + index, started(290 - index), { displayName, identities: ['enthusiast'] }),
    ),
  ];
}

/** The demo account is signed in elsewhere too, so that its list of devices shows something. */
export function sampleSessions(now: number): Session[] {
  const devices: [Device, number][] = [
    [{ type: 'tablet', os: 'Android', browser: `Tavlo ${appVersion}`, location: '浙江 杭州' }, 5 / 24],
    [{ type: 'desktop', os: 'Windows', browser: 'Edge', location: '上海' }, 4],
  ];
  return devices.map(([device, age], index) => ({
    id: 4001 + index,
    userId: 1001,
    device,
    createdAt: now - (age + 20) * day,
    lastSeenAt: now - age * day,
    access: [],
    refresh: { hash: '', until: now + 40 * day },
    spentRefresh: [],
    web: [],
    webCodes: [],
    ended: '',
  }));
}
