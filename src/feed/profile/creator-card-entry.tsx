/*
 * Shows a user's initial, the address of their card and a button; tapping the address or the
 * button opens the same route within the app.
 */
import { useAppScope } from '../../app-scope.ts';
import { ActionPillButton, Pressable } from '../../ui/inputs/buttons.tsx';
import { firstCharacters } from '../../ui/inputs/characters.ts';
import css from './creator-card-entry.module.css';
import type { ProfileRecord } from './profile-record.ts';

/** The way to the card that this user gives to their clients. */
export function CreatorCardEntry({ profile: { name, username } }: { profile: ProfileRecord }) {
  const { api, openRoute } = useAppScope();
  // The host comes from the canonical site address and is only for display, as the route opened
  // below has no host.
  const { host } = new URL(api.hosts.canonicalSiteUrl('/'));
  // Encoding keeps a name such as "a/b" in one path segment, as "a%2Fb"; the visible address shows
  // the name as it is.
  const open = () => openRoute(`/u/${encodeURIComponent(username)}`);
  return (
    <section class={css.entry} data-testid="profile-card-entry">
      <span class={css.card} aria-hidden="true">
        {firstCharacters(name, 1)}
      </span>
      <div class={css.texts}>
        <h2 class={css.title}>创作者卡片</h2>
        <Pressable class={css.link!} testId="profile-card-url" onTap={open}>
          {host}/u/{username}
        </Pressable>
      </div>
      <ActionPillButton label="查看" compact testId="profile-card-view" onTap={open} />
    </section>
  );
}
