/*
 * Shows one raw item of the service's catalogue as a coloured card with its drawing, texts and a
 * mark for members. It reads the fields directly from the JSON, because it serves the page when no
 * layout with parsed entries is there.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { asStringList, isJsonTruthy, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { MiniAppArt } from './mini-app-art.tsx';
import css from './mini-app-card.module.css';

/**
 * Keyed by the item's `key`, as the drawings are; a key without a colour gets the fallback in the
 * card below.
 */
const colours: Readonly<Record<string, string>> = {
  reference_queues: '#fd8ba8',
  publish: '#ffc857',
  library: '#5668ce',
  bookings: '#9edbb8',
  color_assistant: '#49d6c8',
};

interface MiniAppCardProps {
  /** One item of the service's catalogue. */
  readonly item: JsonObject;
  readonly onTap: () => void;
}

/** A tool as a large card: the page "更多" of whoever has no arrangement of their own. */
export function MiniAppCard({ item, onTap }: MiniAppCardProps) {
  // Chooses the background, the drawing and the test id alike.
  const key = textOrEmpty(item.key);
  const [chip, action] = [textOrEmpty(item.chip), textOrEmpty(item.action)];
  // An item that is not enabled gets no tap handler. `locked` only adds the mark: a locked card
  // that is enabled can still be tapped.
  return (
    <Pressable
      class={`${css.card} ${key === 'library' ? css.dark : ''}`}
      style={{ backgroundColor: colours[key] ?? '#c9b8ff' }}
      label={`${chip} ${action}`}
      testId={`mini-card-${key}`}
      onTap={isJsonTruthy(item.enabled) ? onTap : undefined}
    >
      <span class={css.art}>
        <MiniAppArt name={key} scale={0.62} />
      </span>
      <span class={css.chips}>
        <span class={css.chip}>{chip}</span>
        {isJsonTruthy(item.locked) && <span class={css.member}>会员</span>}
      </span>
      <span class={css.headline}>{asStringList(item.lines).join('\n')}</span>
      <span class={css.action}>
        {action}
        <PathIcon commands={icons.chevronRight} size={14} strokeWidth={2.4} />
      </span>
    </Pressable>
  );
}
