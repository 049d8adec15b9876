/*
 * Shows the user's own card with its address, ways to share it and its visit figures.
 * CardHomeState holds the data: the page body waits for its first reply, while the figures load,
 * fail and are retried apart from it, so the card can be used without them. Choosing a period goes
 * through loadStats, whose signals then redraw the chooser and the panel.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { ChoiceGroup } from '../../ui/inputs/choices.tsx';
import { copyTextWithSnack, showSnackMessage } from '../../ui/layers/messages.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { FeaturePage, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { asJsonMap, textOrEmpty } from '../../values/json.ts';
import { CardLayoutThumbnail } from '../layouts/card-layout-thumbnail.tsx';
import { cardQrOf } from '../view/card-render-state.ts';
import { openLongImage, openRenderSave, qrSign, rowsSign } from '../view/card-share-sheet.tsx';
import css from './card-home.module.css';
import { CardHomeState } from './card-home-state.ts';
import { CardStatsPanel } from './card-stats-panel.tsx';

/** Where people come to their own card. */
export function CardHomeScreen({ onClose }: { onClose: () => void }) {
  const app = useAppScope();
  const state = useFollowingState(() => new CardHomeState(app));
  // Only the reply decides: loadError is shown just while there is no reply.
  const isLoaded = state.reply.value !== undefined;
  return (
    <FeaturePage title="创作者卡片" onBack={onClose} testId="card-home">
      <MiniAppPageBody>
        {isLoaded ? (
          <CardHome state={state} />
        ) : (
          <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
        )}
      </MiniAppPageBody>
    </FeaturePage>
  );
}

/**
 * Text and dot colour for the states that aren't public. Any other visibility falls back to 公开中 in
 * CardHome, so a new state of the service needs an entry here or it is shown as public.
 */
const visibilities: ReadonlyMap<string, readonly [text: string, colour: string]> = new Map([
  ['unlisted', ['不公开', '#F2B33D']],
  ['paused', ['已暂停', '#9CA3AF']],
]);

/**
 * May only be drawn once the reply has a value, which CardHomeScreen checks; the assertion below
 * relies on that.
 */
function CardHome({ state }: { state: CardHomeState }) {
  const app = useAppScope();
  const { url, username, visibility, layout } = state.reply.value!;
  const [text, colour] = visibilities.get(textOrEmpty(visibility)) ?? ['公开中', '#15803D'];
  // Copied in full, but shown without its scheme.
  const link = app.api.hosts.canonicalSiteUrl(textOrEmpty(url));
  // Goes unencoded to the QR code, but is encoded for the route, where a slash or a question mark
  // in it would otherwise change the path.
  const name = textOrEmpty(username);
  return (
    <>
      <div class={css.status}>
        卡片状态
        <span class={css.visibility} data-testid="card-home-visibility">
          <i class={css.dot} style={{ background: colour }} />
          {text}
        </span>
      </div>
      <div class={css.link}>
        <CardLayoutThumbnail layout={textOrEmpty(asJsonMap(layout).key) || 'classic'} />
        <div class={css.ways}>
          <div class={css.address}>
            <span class={css.url} data-testid="card-home-url">
              {link.replace(/^https?:\/\//, '')}
            </span>
            <Pressable
              class={css.copy!}
              testId="card-home-copy"
              onTap={() => void copyTextWithSnack(app.deps.clipboard, link, '链接已复制', state.closed)}
            >
              <PathIcon commands={icons.copy} size={14} />
              复制
            </Pressable>
          </div>
          <div class={css.assets}>
            <Asset
              name="qr"
              icon={qrSign}
              label="二维码"
              onTap={() => openRenderSave('二维码', cardQrOf(name, 0))}
            />
            <Asset
              name="poster"
              icon={icons.creatorCard}
              label="名片海报"
              onTap={() => openRenderSave('名片海报', { kind: 'card-poster', query: {} })}
            />
            <Asset name="long" icon={rowsSign} label="长图" onTap={() => openLongImage(app, state)} />
          </div>
        </div>
      </div>
      <Pressable
        class={css.myCard!}
        testId="card-home-mycard"
        onTap={() => app.openRoute(`/u/${encodeURIComponent(name)}`)}
      >
        我的卡片
      </Pressable>
      <Pressable class={css.edit!} testId="card-home-edit" onTap={() => app.openRoute('/creator/edit')}>
        编辑卡片
      </Pressable>
      <h2 class={css.insights} data-testid="card-home-insights">
        数据分析
      </h2>
      <PeriodChooser state={state} />
      <Stats state={state} />
    </>
  );
}

/**
 * One of the small sharing buttons; its name also ends the test id, so "qr" gives card-home-qr.
 */
interface AssetProps {
  readonly name: string;
  readonly icon: IconCommands;
  readonly label: string;
  /**
   * May return anything, also a promise: Asset drops the result, so a handler has to deal with its
   * own failures.
   */
  readonly onTap: () => unknown;
}

const Asset = ({ name, icon, label, onTap }: AssetProps) => (
  <Pressable class={css.asset!} testId={`card-home-${name}`} onTap={() => void onTap()}>
    <PathIcon commands={icon} size={16} />
    <span>{label}</span>
  </Pressable>
);

/**
 * Offers the periods that the last loaded figures name, or 7, 30 and 90 days before any have come.
 * When the figures name none, there is no chooser.
 */
function PeriodChooser({ state }: { state: CardHomeState }) {
  const periods = state.periods.value;
  if (periods.length === 0) return null;
  // A period that isn't allowed stays visible but only brings up a message; state.days is left
  // alone, so the earlier choice stays marked. Before the first figures only 7 is allowed, so a
  // tap on 30 gives the message.
  const choose = (days: number) => {
    if (periods.some((period) => period.days === days && period.isAllowed)) void state.loadStats(days);
    else showSnackMessage(`近 ${days} 天的统计是会员功能，开通会员后可以查看。`);
  };
  // loadStats sets days before it asks the service, so the mark moves at once while the old
  // figures stay until the new ones come.
  return (
    <ChoiceGroup
      options={periods.map(({ days }) => [days, days === 7 ? '近 7 天' : `${days} 天`] as const)}
      value={state.days.value}
      onSelect={choose}
      keyPrefix="card-home-days"
      label="统计时段"
      class={css.periods!}
      choiceClass={css.period}
    />
  );
}

function Stats({ state }: { state: CardHomeState }) {
  const error = state.statsError.value;
  const stats = state.stats.value;
  // The error comes before the figures: when 30 days fail to load after 7 days were shown, the old
  // figures give way to the error instead of standing under the wrong period. Retry asks for the
  // period that failed, since days already holds it.
  if (error) {
    return (
      <div data-testid="card-home-stats-error">
        <LoadErrorView message={error} onRetry={() => void state.loadStats(state.days.peek())} />
      </div>
    );
  }
  // Nothing is drawn while the first figures are on their way.
  return stats ? <CardStatsPanel stats={stats} /> : null;
}
