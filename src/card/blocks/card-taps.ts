import type { AppScope } from '../../app-scope.ts';
import { toggleFollow } from '../../artwork/reactions.ts';
import { parseUrl } from '../../platform/parse-url.ts';
import { copyTextWithSnack, showSnackMessage } from '../../ui/layers/messages.tsx';
import { textOrEmpty } from '../../values/json.ts';
import type { CardBlock } from '../model/card-block.ts';
import type { CardView } from '../model/card-view.ts';
import { cardOwnerUsername } from '../model/read-card.ts';
import { CreatorCardApi } from '../service/creator-card-api.ts';
import { revealCardContacts, type TappedSign } from '../service/reveal-contacts.ts';

/** Opens a web or mail address, or a path of the service, outside the app. All others lead nowhere. */
export function openCardAddress({ api, openExternalUri }: AppScope, text: string): void {
  const url = text && parseUrl(text, text.startsWith('/') ? api.hosts.apiBaseUri : undefined);
  if (url && /^(https?|mailto):$/.test(url.protocol)) void openExternalUri(url);
}

export const countCardTap = ({ api }: AppScope, card: CardView, block: CardBlock): void =>
  new CreatorCardApi(api).recordHit(card, 'click', block.id);

/** Called by a tap on a hidden contact: loads all hidden contacts of the card. */
export function askForContact(app: AppScope, card: CardView, block: CardBlock, sign?: TappedSign): void {
  countCardTap(app, card, block);
  void revealCardContacts(app, card, sign);
}

/** What a tap on a link does, wherever it is drawn: asks for its contact, copies it, or opens the address. */
export function tapCardLink(app: AppScope, card: CardView, link: CardBlock, sign?: TappedSign): void {
  const contact = link.isLocked ? card.unlockedContactFor(link) : undefined;
  if (link.isLocked && !contact) {
    askForContact(app, card, link, sign);
    return;
  }
  countCardTap(app, card, link);
  if (contact) {
    const message = contact.qr_login === true ? '微信号已复制；登录后可以查看二维码' : undefined;
    copyFromCard(app, textOrEmpty(contact.copy), message);
  } else if (copiesText(link)) copyFromCard(app, link.configText('copy_value'));
  else openCardAddress(app, link.configText('href') || link.configText('web_url'));
}

/** The same for a link drawn as an icon or a picture, where its contact can't be read: the message shows it. */
export const tapCardSign = (app: AppScope, card: CardView, link: CardBlock): void =>
  tapCardLink(app, card, link, { id: link.id, copy: () => tapCardLink(app, card, link) });

/** Whether a tap on the link copies a text instead of opening an address. */
export const copiesText = (link: CardBlock): boolean =>
  ['copy', 'show'].includes(link.configText('link_kind'));

export function copyFromCard({ deps }: AppScope, text: string, message?: string): void {
  if (text) void copyTextWithSnack(deps.clipboard, text, message);
}

/** Follows the card's owner, or ends that. */
export async function followCardOwner(app: AppScope, card: CardView): Promise<void> {
  const { api, requireSignedIn, handleApiErrorWithRecovery } = app;
  const tellFailure: typeof handleApiErrorWithRecovery = async (error, options) => {
    const isDealtWith = await handleApiErrorWithRecovery(error, options);
    if (!isDealtWith && card.isShown) showSnackMessage('操作失败，请稍后重试');
    return true;
  };
  const page = `/u/${encodeURIComponent(cardOwnerUsername(card))}`;
  await toggleFollow({ api, requireSignedIn, handleApiErrorWithRecovery: tellFailure }, card.follow, page);
}
