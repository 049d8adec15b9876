/*
 * Shows the QR code of the user's own card, with a button to scan somebody else's instead. The
 * page makes a `CardRenderState` for the code and hands it to `Code`, which turns the state's
 * signals into an error, a waiting view, a hint or the picture. The page opens no scanner itself:
 * it closes with 'scan' and leaves the next step to its opener, while the back button closes it
 * without a result.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { InfoCard } from '../../ui/pages/cards.tsx';
import { ListFailed, LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { FeaturePage, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import css from './card-render.module.css';
import { CardRenderState, cardQrOf } from './card-render-state.ts';
import { RenderedPicture } from './rendered-picture.tsx';

interface CardQrPageProps {
  readonly username: string;
  readonly userId: number;
  /** "scan" when the user wants to scan somebody else's code instead. */
  readonly onClose: (result?: 'scan') => void;
}

/** The QR code of the user's own card, for others to scan. */
export function CardQrPage({ username, userId, onClose }: CardQrPageProps) {
  const app = useAppScope();
  const state = useLoadedState(() => new CardRenderState(app, cardQrOf(username, userId)));
  return (
    <FeaturePage title="我的卡片二维码" testId="my-card-qr-page" onBack={() => onClose()}>
      <MiniAppPageBody>
        <div class={css.code}>
          <Code state={state} />
          <p class={css.note}>别人扫这个二维码，可以打开你的创作者卡片</p>
          <div class={css.scan}>
            <ActionPillButton
              label="扫一扫"
              icon={icons.scan}
              fillWidth
              testId="my-card-qr-scan"
              onTap={() => onClose('scan')}
            />
          </div>
        </div>
      </MiniAppPageBody>
    </FeaturePage>
  );
}

function Code({ state }: { state: CardRenderState }) {
  // The order of the checks matters: a failure comes first, because `images` can be unset then too
  // and would look like waiting.
  const { hosts } = useAppScope().api;
  const failure = state.loadError.value;
  if (failure) {
    return <ListFailed title="二维码加载失败" message={failure} onRetry={state.retry.value} />;
  }
  const images = state.images.value;
  // Unset images mean that no reply has come yet. An empty list is a reply, and is dealt with
  // below.
  if (!images) return <LoadErrorView />;
  const [image] = images;
  // An empty list leaves `image` undefined, and an address that `parseTrustedUrl` turns down is
  // treated alike: the user is told to create a card first. Further pictures in the reply are
  // ignored.
  if (!image || !hosts.parseTrustedUrl(image.url)) {
    return <InfoCard title="还没有卡片二维码" body="先在“我的卡片”里创建创作者卡片。" />;
  }
  return <RenderedPicture image={image} label="我的卡片二维码" testId="my-card-qr" />;
}
