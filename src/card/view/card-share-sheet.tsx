/*
 * Lets the user pass a card on, by link, by QR code or as a picture. `openCardShare` shows a sheet
 * with one row for each `ShareWay`, waits for the choice and runs it with the app and the card.
 * The link ways build their address with `cardLink`; the picture ways describe a `CardRender` and
 * open it in a `RenderSavePage`, which `openRenderSave` puts on top.
 */
import type { AppScope } from '../../app-scope.ts';
import { shareLink } from '../../artwork/share-link.ts';
import { ApiError } from '../../net/api-error.ts';
import { pushPage } from '../../ui/layers/layers.tsx';
import { copyTextWithSnack, showSnackMessage } from '../../ui/layers/messages.tsx';
import { SheetRow } from '../../ui/layers/sheet-row.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { type IconCommands, icons } from '../../ui/look/icons.tsx';
import type { CardView } from '../model/card-view.ts';
import { cardOwnerUsername, creatorPageOwnerId, isCardOwner } from '../model/read-card.ts';
import { CreatorCardApi } from '../service/creator-card-api.ts';
import { type CardRender, cardQrOf } from './card-render-state.ts';
import { RenderSavePage } from './render-save-page.tsx';

type ShareApp = Pick<AppScope, 'api' | 'deps'>;

interface ShareWay {
  readonly name: string;
  readonly icon: IconCommands;
  readonly label: string;
  /**
   * The result is awaited after the sheet, so a rejected promise reaches the caller of
   * `openCardShare`.
   */
  readonly run: (app: ShareApp, card: CardView) => unknown;
}

export const qrSign: IconCommands = [
  'r:4,4,6,6,1',
  'r:14,4,6,6,1',
  'r:4,14,6,6,1',
  'p:M14 14h2.5v2.5M20 14v2M14 20h2M18.5 20H20v-1.5',
];
export const rowsSign: IconCommands = ['r:5,3.5,14,4.5,1', 'r:5,10,14,4.5,1', 'r:5,16.5,14,4,1'];

const forAll: readonly ShareWay[] = [
  {
    name: 'copy',
    icon: icons.link,
    label: '复制卡片链接',
    // `cardLink` tries the short address, then the card's own, then `/u/` with the encoded
    // username. It uses `||`, so empty addresses are passed over as well.
    run: (app, card) => copyTextWithSnack(app.deps.clipboard, cardLink(app, card), '链接已复制'),
  },
  {
    name: 'system',
    icon: icons.share,
    label: '分享给朋友',
    run: (app, card) => shareLink(app, cardLink(app, card)),
  },
  {
    name: 'qr',
    icon: qrSign,
    label: '二维码',
    // An owner id of 0 is left out of the query by `cardQrOf`, and the username alone names the
    // card.
    run: (_app, card) =>
      openRenderSave('二维码', cardQrOf(cardOwnerUsername(card), creatorPageOwnerId(card))),
  },
];

const forOwner: readonly ShareWay[] = [
  {
    name: 'poster',
    icon: icons.creatorCard,
    label: '名片海报',
    // The query is empty: unlike the QR code, the poster request doesn't say whose card is meant,
    // which fits a way kept for the owner.
    run: () => openRenderSave('名片海报', { kind: 'card-poster', query: {} }),
  },
  { name: 'long', icon: rowsSign, label: '长图', run: openLongImage },
];

/** The ways to hand a card to other people; the owner has more of them. */
export async function openCardShare(app: ShareApp, card: CardView): Promise<void> {
  // The order of the lists is the order of the rows, so the owner's extra ways come last. Each
  // `name` must be unique across both lists, as it is the row's key and part of its test id.
  const ways = isCardOwner(card) ? [...forAll, ...forOwner] : forAll;
  const chosen = await showStyledBottomSheet<ShareWay>(
    (close) =>
      ways.map((way) => (
        <SheetRow
          key={way.name}
          icon={way.icon}
          label={way.label}
          testId={`card-share-${way.name}`}
          onTap={() => close(way)}
        />
      )),
    { label: '分享卡片', testId: 'card-share-sheet' },
  );
  // Nothing runs when the sheet closes without a choice.
  await chosen?.run(app, card);
}

/** The address of a card; the short one, if it has one. */
export const cardLink = ({ api }: ShareApp, card: CardView): string =>
  api.hosts.canonicalSiteUrl(
    card.shortUrl || card.cardUrl || `/u/${encodeURIComponent(cardOwnerUsername(card))}`,
  );

export const openRenderSave = (title: string, render: CardRender) =>
  pushPage((close) => <RenderSavePage title={title} render={render} onClose={() => close()} />);

/** The whole card as one picture, with the blocks that the service proposes. */
export async function openLongImage(
  { api }: Pick<AppScope, 'api'>,
  asker: { readonly isShown: boolean },
): Promise<void> {
  try {
    // The service names the blocks, and they travel as one text: 'a' and 'b' become 'a,b'.
    const blocks = await new CreatorCardApi(api).fetchLongImageBlocks();
    // The asker may have gone during the request, and then no page should open over whatever is
    // shown now.
    if (!asker.isShown) return;
    await openRenderSave('长图', {
      kind: 'card-longimage',
      query: { blocks: blocks.join(','), mode: 'xhs' },
    });
  } catch (error) {
    // An `ApiError` carries a message fit to show. Anything else is thrown on, so that a
    // programming error isn't passed off as a failed request.
    if (!(error instanceof ApiError)) throw error;
    if (asker.isShown) showSnackMessage(error.message);
  }
}
