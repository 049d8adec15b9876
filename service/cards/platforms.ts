import type { Json } from '../core/area.ts';

interface Platform {
  readonly code: string;
  readonly label: string;
  readonly accent: string;
  /** Accounts there have no web address: visitors copy the account's name. */
  readonly isContact?: boolean;
  /** Its icon on a grid of 24 × 24, as the path of an SVG. */
  readonly sign: string;
}

/** A disc, out of which six pieces are cut: its rim, its equator and two meridians are left. */
const globe = [
  'M12 3 C17 3 21 7 21 12 C21 17 17 21 12 21 C7 21 3 17 3 12 C3 7 7 3 12 3 Z',
  'M9.1 11.2 C9.2 7.6 10.3 4.8 12 4.8 C13.7 4.8 14.8 7.6 14.9 11.2 Z',
  'M4.7 11.2 C4.9 8.4 6.7 6 9.3 5.1 C8.2 6.7 7.6 8.8 7.5 11.2 Z',
  'M19.3 11.2 C19.1 8.4 17.3 6 14.7 5.1 C15.8 6.7 16.4 8.8 16.5 11.2 Z',
  'M9.1 12.8 C9.2 16.4 10.3 19.2 12 19.2 C13.7 19.2 14.8 16.4 14.9 12.8 Z',
  'M4.7 12.8 C4.9 15.6 6.7 18 9.3 18.9 C8.2 17.3 7.6 15.2 7.5 12.8 Z',
  'M19.3 12.8 C19.1 15.6 17.3 18 14.7 18.9 C15.8 17.3 16.4 15.2 16.5 12.8 Z',
].join(' ');

/** The platforms that links on a card can lead to. */
export const platforms: readonly Platform[] = [
  {
    code: 'wechat',
    label: '微信',
    accent: '#2BA245',
    isContact: true,
    sign: 'M4 5 L20 5 L20 16 L12 16 L7 20 L7 16 L4 16 Z M8 9 L8 11 L10 11 L10 9 Z M14 9 L14 11 L16 11 L16 9 Z',
  },
  {
    code: 'qq',
    label: 'QQ',
    accent: '#2F7FD6',
    isContact: true,
    sign: 'M12 3 C17 3 18 7 18 11 L20 16 L17 16 C16 19 14 20 12 20 C10 20 8 19 7 16 L4 16 L6 11 C6 7 7 3 12 3 Z',
  },
  {
    code: 'video',
    label: '视频主页',
    accent: '#E5677A',
    sign: 'M3 6 L21 6 L21 18 L3 18 Z M10 9 L10 15 L15 12 Z',
  },
  {
    code: 'mail',
    label: '邮箱',
    accent: '#7349D8',
    sign: 'M3 6 L21 6 L12 13 Z M3 8 L12 15 L21 8 L21 18 L3 18 Z',
  },
  {
    code: 'site',
    label: '个人网站',
    accent: '#B4532C',
    sign: globe,
  },
  {
    code: 'custom',
    label: '自定义链接',
    accent: '#64748B',
    sign: 'M4 9 L14 9 L14 5 L21 12 L14 19 L14 15 L4 15 Z',
  },
];

/** "M4 5 L20 5 Z" taken apart into letters with their numbers. */
const operations = (sign: string) =>
  sign.split(/(?=[MLCZ])/).map((part) => [part[0], ...part.slice(1).split(' ').filter(Boolean).map(Number)]);

export const platformIcons = (): Json =>
  Object.fromEntries(
    platforms.map(({ code, sign }) => [
      code,
      {
        source: 'own',
        tint: 'white',
        url: '',
        viewbox: [0, 0, 24, 24],
        paths: [{ fill: '#FFFFFF', even_odd: true, ops: operations(sign) }],
      },
    ]),
  );
