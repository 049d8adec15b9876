/*
 * Draws one tile for each quota, with an icon, a value, a bar and an optional link. The quotas
 * tell the limits, and `usage` tells how much is taken: `usedFrom` is the name under which a
 * quota's count is looked up there. Both the number and the bar get their count from
 * `quotaUsedValue`, so they agree.
 */
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import type { QueueCounts } from '../billing-api.ts';
import type { MembershipQuota } from '../overview.ts';
import css from './quota-grid.module.css';

/**
 * Looked up by a quota's `key`; a key that is not listed here gets the lock icon.
 */
const quotaIcons = new Map<string, IconCommands>([
  ['shoot', ['p:M8 6h13M8 12h13M8 18h13M3 6h.01M3 12h.01M3 18h.01']],
  ['collab', ['c:12,5,2', 'p:M12 7v6m0 0-3 7m3-7 3 7M7 10h10']],
  ['multi', ['c:8,7,2.5', 'c:16,7,2.5', 'p:M3.5 19a4.5 4.5 0 0 1 9 0M11.5 19a4.5 4.5 0 0 1 9 0']],
  ['pose', ['p:M20 12a8 8 0 1 1-2.3-5.7M20 4v4h-4']],
]);

interface QuotaGridProps {
  readonly quotas: readonly MembershipQuota[];
  /** `undefined` when the queues could not be loaded. */
  readonly usage: QueueCounts | undefined;
  readonly onLink: (path: string) => void;
}

export function QuotaGrid({ quotas, usage, onLink }: QuotaGridProps) {
  return (
    <ul class={css.grid}>
      {quotas.map((quota) => (
        <QuotaTile key={quota.key} quota={quota} usage={usage} onLink={onLink} />
      ))}
    </ul>
  );
}

/** How much of it is used, as far as the phone can tell. */
function quotaUsedValue({ usedFrom }: MembershipQuota, usage: QueueCounts | undefined) {
  // `Object.hasOwn` keeps inherited names out: a `usedFrom` of `toString` would otherwise yield a
  // function instead of a count.
  return usedFrom !== undefined && usage && Object.hasOwn(usage, usedFrom) ? usage[usedFrom] : undefined;
}

/** The part of the quota that is used up, from 0 to 1. */
function quotaFraction(quota: MembershipQuota, usage: QueueCounts | undefined): number {
  // A missing limit counts as 0, and any limit below 1 gives an empty bar, which also avoids
  // dividing by zero. With a limit of 4, a count of 3 gives 0.75, and a count of 5 is held at 1 so
  // that the bar can't outgrow its track. An unknown count is taken as 0.
  const { limit = 0 } = quota;
  return limit < 1 ? 0 : Math.min(1, Math.max(0, (quotaUsedValue(quota, usage) ?? 0) / limit));
}

/**
 * Accepts six hex digits after a `#` and nothing else, since the text goes into a style. `#fff` or
 * a colour name falls back to violet.
 */
const quotaColour = (text: string): string =>
  /^#[0-9a-f]{6}$/i.test(text.trim()) ? text.trim() : 'var(--violet)';

function QuotaTile({ quota, usage, onLink }: Omit<QuotaGridProps, 'quotas'> & { quota: MembershipQuota }) {
  // A known count of 0 is shown as 0; the dash stands for a count that is not known. A link
  // without a path can't be tapped, so its label appears as plain text, and only if there is no
  // note.
  const { color, key, limit, link, note, path, title, usedFrom, value } = quota;
  return (
    <li class={css.tile} style={{ '--quota': quotaColour(color) }} data-testid={`billing-quota-${key}`}>
      <span class={css.icon}>
        <PathIcon commands={quotaIcons.get(key) ?? icons.lock} size={18} />
      </span>
      <h3 class={css.title}>{title}</h3>
      {usedFrom === undefined ? (
        <p class={css.value}>{value}</p>
      ) : (
        <p class={css.of}>
          <b class={css.used}>{quotaUsedValue(quota, usage) ?? '—'}</b> {value}
        </p>
      )}
      <div class={`${css.track} ${limit === undefined ? css.noLimit : ''}`}>
        <div class={css.fill} style={{ width: `${quotaFraction(quota, usage) * 100}%` }} />
      </div>
      {link && path ? (
        <p class={css.more}>
          <TextLinkButton label={link} size={12} weight={800} onTap={() => onLink(path)} />
        </p>
      ) : (
        (note || link) && <p class={css.more}>{note || link}</p>
      )}
    </li>
  );
}
