/*
 * Puts together the rows of the notification list from the parts that draw them. For a group of
 * events, contentOf decides on texts, people, ending and path, and the entry only maps these to
 * components; an announcement has its own simpler row. Links are handed up through openLink, while
 * following back is done here through the app scope.
 */
import { useAppScope } from '../../app-scope.ts';
import { followOf } from '../../artwork/follows.ts';
import { toggleFollow } from '../../artwork/reactions.ts';
import type { JsonObject } from '../../values/json.ts';
import { announcementSpans, contentOf, type NotificationTrailing } from './notification-content.ts';
import type { NotificationGroup } from './notification-groups.ts';
import {
  AppIconTile,
  NotificationActionPill,
  NotificationActorAvatars,
  NotificationRow,
  NotificationText,
  NotificationWork,
} from './notification-parts.tsx';
import { formatNotificationTime, parseNotificationTime } from './notification-times.ts';

interface EntryProps {
  readonly now: number;
  readonly openLink: (path: string) => void;
}

export function NotificationEntry({ group, now, openLink }: EntryProps & { group: NotificationGroup }) {
  // No actors means a message of the service, which gets the app icon instead of avatars.
  const { spans, actors, trailing, path } = contentOf(group);
  return (
    <NotificationRow
      unread={group.fresh}
      onTap={path === undefined ? undefined : () => openLink(path)}
      leading={
        actors.length > 0 ? (
          <NotificationActorAvatars actors={actors} kind={group.kind} openLink={openLink} />
        ) : (
          <AppIconTile />
        )
      }
      trailing={trailing && <Trailing trailing={trailing} openLink={openLink} />}
    >
      <NotificationText spans={spans} time={formatNotificationTime(group.time, now)} />
    </NotificationRow>
  );
}

type TrailingProps = Pick<EntryProps, 'openLink'> & { readonly trailing: NotificationTrailing };

/**
 * Each type of ending has its own component. An action without a path is drawn as done and gets no
 * handler.
 */
function Trailing({ trailing, openLink }: TrailingProps) {
  if (trailing.type === 'follow') return <FollowBackPill userId={trailing.userId} />;
  if (trailing.type === 'action') {
    const { label, path } = trailing;
    const open = path === undefined ? undefined : () => openLink(path);
    return <NotificationActionPill label={label} done={!path} onTap={open} />;
  }
  return <NotificationWork {...trailing} openLink={openLink} />;
}

function FollowBackPill({ userId }: { userId: number }) {
  const app = useAppScope();
  // The pill follows this shared state and not the has_followed_back of the event, so it changes
  // as soon as isFollowing does.
  const follow = followOf(app.api, userId);
  // Without onTap this is plain text, so a tap here cannot undo the follow.
  if (follow.isFollowing.value) return <NotificationActionPill label="已互关" done />;
  return <NotificationActionPill label="回关" onTap={() => void toggleFollow(app, follow)} />;
}

/**
 * An announcement is never marked as unread and has nothing to tap.
 */
export function AnnouncementEntry({ announcement, now }: { announcement: JsonObject; now: number }) {
  const time = parseNotificationTime(announcement.created_at ?? announcement.published_at);
  return (
    <NotificationRow unread={false} leading={<AppIconTile />}>
      <NotificationText spans={announcementSpans(announcement)} time={formatNotificationTime(time, now)} />
    </NotificationRow>
  );
}
