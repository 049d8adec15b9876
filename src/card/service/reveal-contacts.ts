import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import type { CardView } from '../model/card-view.ts';
import { cardOwnerUsername } from '../model/read-card.ts';
import { CreatorCardApi } from './creator-card-api.ts';

/** A tapped link that has no room to show its contact. */
export interface TappedSign {
  readonly id: number;
  readonly copy: () => void;
}

/** Shows the card's hidden contacts in their blocks, and says how it went; a `sign`'s contact stands in the message. */
export function revealCardContacts(
  app: Pick<AppScope, 'api'>,
  card: CardView,
  sign?: TappedSign,
): Promise<void> {
  const tell: typeof showSnackMessage = (...message) => {
    if (card.isShown) showSnackMessage(...message);
  };
  return card.reveal(async () => {
    try {
      const contacts = await fetchContacts(app, card);
      const contact = sign && textOrEmpty(contacts.get(sign.id)?.copy);
      if (contact) {
        const action = { label: '复制', testId: 'copy-contact', onTap: sign.copy };
        tell(`已显示联系方式：${contact}`, { action });
      } else tell('已显示联系方式');
      return contacts;
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      tell(error.status === 0 ? '网络异常，请稍后再试' : error.message);
      return undefined;
    }
  });
}

/** The hidden contacts by the id of their block. Of several for one block the last one counts. */
export async function fetchContacts(
  { api }: Pick<AppScope, 'api'>,
  card: CardView,
): Promise<ReadonlyMap<number, JsonObject>> {
  const items = await new CreatorCardApi(api).fetchCardContacts(cardOwnerUsername(card));
  return new Map(
    items.flatMap((item) => {
      const id = jsonIntOrNull(item.block_id);
      return id === undefined ? [] : [[id, item] as const];
    }),
  );
}
