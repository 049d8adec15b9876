import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import type { CardView } from '../model/card-view.ts';
import { cardOwnerUsername } from '../model/read-card.ts';
import { CreatorCardApi } from './creator-card-api.ts';

/** Shows the card's hidden contacts in their blocks, and says how it went. */
export function revealCardContacts({ api }: Pick<AppScope, 'api'>, card: CardView): Promise<void> {
  const tell = (message: string) => {
    if (card.isShown) showSnackMessage(message);
  };
  return card.reveal(async () => {
    try {
      const items = await new CreatorCardApi(api).fetchCardContacts(cardOwnerUsername(card));
      tell('已显示联系方式');
      return byBlock(items);
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      tell(error.status === 0 ? '网络异常，请稍后再试' : error.message);
      return undefined;
    }
  });
}

/** Of several contacts for one block the last one counts. */
const byBlock = (items: readonly JsonObject[]) =>
  new Map(
    items.flatMap((item) => {
      const id = jsonIntOrNull(item.block_id);
      return id === undefined ? [] : [[id, item] as const];
    }),
  );
