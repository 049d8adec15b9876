/*
 * Draws the home page's row of banners, each a button that opens its own route. Tools from the
 * service and the fixed banners are brought into one record shape, so a single view draws them
 * all. Until the tools are known, two usual banners stand in for them; the creator banner ends the
 * list in both cases. The first frame draws just the start of the list, and a later one the whole
 * of it.
 */
import { useAppScope } from '../../app-scope.ts';
import { type IconCommands, PathIcon } from '../../ui/look/icons.tsx';
import { useFirstFrame } from '../../ui/pages/use-drawing-steps.ts';
import css from './tool-banners.module.css';

/** A tool that the service puts onto the home page. */
export interface HomeTool {
  readonly id: string;
  readonly title: string;
  readonly subtitle: string;
  readonly path: string;
  readonly icon: IconCommands;
}

interface Banner {
  readonly id: string;
  readonly ground: string;
  readonly isOnDark?: boolean;
  readonly badge: string;
  /** Ground and text of the badge. */
  readonly badgeColours: readonly [string, string];
  readonly headline: string;
  readonly subtitle?: string;
  readonly path: string;
  readonly icon?: IconCommands;
  /** Large letters behind the text. */
  readonly mark?: string;
}

const ink = 'var(--ink)';

/**
 * Serves both the usual list and the service's own tool, so the banner keeps its look and its key
 * when the tools arrive; the path alone may differ.
 */
const queueBanner = (path: string): Banner => ({
  id: 'queue',
  ground: '#fd8ba8',
  badge: '例图队列',
  badgeColours: ['#ec2c64', 'white'],
  headline: '带去现场\n逐张对照',
  path,
});

/** While nothing is known of the user's tools. */
const usualBanners: readonly Banner[] = [
  {
    id: 'color',
    ground: '#49d6c8',
    badge: '更多',
    badgeColours: ['rgb(36 33 42 / 16%)', ink],
    headline: '色彩辅助',
    subtitle: '从例图里取色，\n配出妆面和后期色',
    path: '/mini-apps',
  },
  queueBanner('/mini-apps/reference-queues'),
];

const creatorBanner: Banner = {
  id: 'creator',
  ground: '#7349d8',
  isOnDark: true,
  badge: '创作者招募',
  badgeColours: ['#fd8ba8', ink],
  headline: '上传你的作品',
  subtitle: '被更多 coser 和摄影师看到',
  path: '/upload',
  mark: 'Ta',
};

/**
 * Keyed by tool id. The queue tool is absent because bannerOf returns before it looks here.
 */
const grounds: Readonly<Record<string, string>> = {
  publish: '#ffc857',
  library: '#5668ce',
  bookings: '#9edbb8',
  shooting_tools: '#c9b8ff',
};

/**
 * Moves the texts up one place: the tool's title becomes the badge and its subtitle the headline,
 * so the banner's own subtitle stays unset. A tool with id 'bookings' gets the ground '#9edbb8'
 * and ink text.
 */
function bannerOf({ id, title, subtitle, path, icon }: HomeTool): Banner {
  if (id === 'reference_queues') return queueBanner(path);
  const isOnDark = id === 'library';
  const badgeColours = isOnDark
    ? (['rgb(255 255 255 / 18%)', 'white'] as const)
    : (['rgb(255 255 255 / 75%)', ink] as const);
  // An id that the table doesn't know still gets a banner, on a quiet ground.
  const ground = grounds[id] ?? 'var(--fill-quiet)';
  return { id, ground, isOnDark, badge: title, badgeColours, headline: subtitle, path, icon };
}

/** So many banners are drawn in the first frame; the others follow. */
const bannersInSight = 2;

/** The tools that the service offers here, and last the way to become a creator. */
export function ToolBanners({ tools }: { tools: readonly HomeTool[] | undefined }) {
  const { openRoute } = useAppScope();
  // An empty list is not the same as `undefined`: it leaves the creator banner alone in the row,
  // without the usual ones.
  const banners = [...(tools?.map(bannerOf) ?? usualBanners), creatorBanner];
  const isFirstFrame = useFirstFrame();
  return (
    <div class={css.row}>
      {banners.slice(0, isFirstFrame ? bannersInSight : undefined).map((banner) => (
        <BannerView key={banner.id} banner={banner} onTap={() => openRoute(banner.path)} />
      ))}
    </div>
  );
}

function BannerView({ banner, onTap }: { banner: Banner; onTap: () => void }) {
  const { id, ground, isOnDark, badge, badgeColours, headline, subtitle, icon, mark } = banner;
  const [badgeGround, badgeText] = badgeColours;
  return (
    <button
      type="button"
      class={css.banner}
      style={{ backgroundColor: ground, color: isOnDark ? 'white' : ink }}
      data-testid={`home-banner-${id}`}
      onClick={onTap}
    >
      {mark && (
        <span class={css.mark} aria-hidden="true">
          {mark}
        </span>
      )}
      {icon && (
        <span class={css.icon}>
          <PathIcon commands={icon} size={56} />
        </span>
      )}
      <span class={css.badge} style={{ background: badgeGround, color: badgeText }}>
        {badge}
      </span>
      <span class={css.headline}>{headline}</span>
      {subtitle && <span class={css.subtitle}>{subtitle}</span>}
    </button>
  );
}
