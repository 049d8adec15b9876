/*
 * Shows the texts that were generated earlier, as cards with a copy button. The list reads the
 * signals of the history and draws one of three states: no reply, an empty reply, or the cards.
 * Each card shows and copies the text stored in its item; nothing is put together again from
 * titles or shots.
 */
import { CardBox } from '../../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../../ui/pages/load-failures.tsx';
import { type JsonObject, jsonIntOrNull, textOrEmpty } from '../../../values/json.ts';
import { formatServerDateYmdSlash } from '../../../values/server-time.ts';
import type { CaptionHistory } from './caption-history.ts';
import css from './history-list.module.css';
import { CopyButton } from './text-section.tsx';

export function HistoryList({ history }: { history: CaptionHistory }) {
  const items = history.reply.value;
  // Without a reply the view gets the load error, if there is one, and a retry that loads the
  // history again.
  if (!items) return <LoadErrorView message={history.loadError.value} onRetry={() => void history.load()} />;
  // An empty array is truthy, so it passes the check above and needs its own message.
  if (items.length === 0) {
    return <p class={css.line}>还没有生成记录。生成过的标题配文和剪辑指令会保留最近 20 条。</p>;
  }
  return (
    <div class={css.list} data-testid="pc-history">
      {items.map((item, index) => (
        <HistoryCard key={index} item={item} />
      ))}
    </div>
  );
}

function originOf(item: JsonObject): string {
  const count = jsonIntOrNull(item.image_count) ?? 0;
  // Parts that don't apply are false or empty and are filtered out before joining. The kind is
  // named for videos alone, and the count from two pictures on: 3 gives '3 张', 1 gives nothing.
  const parts = [
    item.engine_label,
    item.kind === 'video' && item.kind_label,
    item.platform_label,
    item.style_label,
    count > 1 && `${count} 张`,
    formatServerDateYmdSlash(textOrEmpty(item.created_at)),
  ];
  return parts.filter(Boolean).map(textOrEmpty).join(' · ');
}

function HistoryCard({ item }: { item: JsonObject }) {
  const [tags, note, text] = [item.tag_summary, item.note, item.copy_text].map(textOrEmpty);
  return (
    <CardBox>
      <p class={css.line}>{originOf(item)}</p>
      {tags && <p class={css.line}>{`Tag：${tags}`}</p>}
      {note && <p class={css.line}>{`补充一句：${note}`}</p>}
      <p class={css.text}>{text}</p>
      <CopyButton label="复制" text={text ?? ''} />
    </CardBox>
  );
}
