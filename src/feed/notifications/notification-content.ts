/*
 * Turns a group of events into what its row shows: spans of text, the people behind it, an ending
 * and a path. contentOf first looks for a message of the service, which has fixed words and an
 * action. Anything else is worded as a deed of users, with the ending picked by trailingOf, whose
 * path the row borrows before it falls back to the actor's profile. The small readers of names,
 * ids and paths are shared with the components that draw the row.
 */
import { validateInAppPath } from '../../net/in-app-path.ts';
import { type JsonObject, textOrEmpty } from '../../values/json.ts';
import type { NotificationGroup } from './notification-groups.ts';
import { type DeedKind, type MessageKind, ofKind } from './notification-kinds.ts';

export interface NotificationSpan {
  readonly text: string;
  readonly bold?: boolean;
}

/** The button or picture at the end of a row. */
export type NotificationTrailing =
  /** Without a path the action has been taken already. */
  | { readonly type: 'action'; readonly label: string; readonly path: string | undefined }
  | { readonly type: 'work'; readonly imageId: string; readonly thumbUrl: string; readonly path: string }
  | { readonly type: 'follow'; readonly userId: number };

/** A row's texts and its link. */
export interface NotificationContent {
  /**
   * Shown one after the other with nothing in between, so the spaces have to be inside the texts.
   */
  readonly spans: readonly NotificationSpan[];
  /** Each person once; empty for messages of the service itself. */
  readonly actors: readonly JsonObject[];
  readonly trailing?: NotificationTrailing;
  /** The path that a tap on the row opens. */
  readonly path?: string;
}

/**
 * The first field that is neither null nor undefined supplies the text.
 */
export function announcementSpans({ title, message, body, text }: JsonObject): NotificationSpan[] {
  return [{ text: '公告 ', bold: true }, { text: textOrEmpty(title ?? message ?? body ?? text) }];
}

/**
 * Names are trimmed before they are tested, so one made of spaces gives way to the username and
 * then to 用户.
 */
export const actorDisplayName = ({ actor_name, actor_username }: JsonObject): string =>
  textOrEmpty(actor_name).trim() || textOrEmpty(actor_username).trim() || '用户';

const alertsPath = '/mini-apps/photo-calendar/alerts';

/**
 * The link must go on after the slash: '/mini-apps/bookings' alone leads to the calendar. The
 * prefix says nothing about the rest of the link, so validateInAppPath has to accept it as well.
 */
function bookingPath({ link }: JsonObject): string {
  const path = typeof link === 'string' && link.startsWith('/mini-apps/bookings/') ? link : undefined;
  return validateInAppPath(path) ?? '/mini-apps/bookings/calendar';
}

/**
 * The satisfies clause makes the compiler demand an entry here for each new MessageKind.
 */
const messages = {
  archive_notice: (lead) => serviceContent(lead, '无损原图提醒', '去取回', '/original-archive'),
  photo_alert(lead) {
    const link = textOrEmpty(lead.link);
    // Only a link to one numbered alert is kept. '/mini-apps/photo-calendar/alerts/12?x=1' does
    // not match and opens the list.
    const path = /^\/mini-apps\/photo-calendar\/alerts\/\d+$/.test(link) ? link : alertsPath;
    return serviceContent(lead, '摄影资讯', '查看', path);
  },
  // Both texts are fixed here, so title and body of the event are not shown. URLSearchParams
  // writes a space as a plus: 'a b' becomes image=a+b.
  tag_reminder({ image_id, fixed }) {
    const query = new URLSearchParams({ image: textOrEmpty(image_id), edit: '1' });
    const said = { title: 'Tag 修正提醒', body: '您的图片有 Tag 尚未选择' };
    return serviceContent(
      said,
      '',
      fixed === true ? '已修正' : '修改 Tag',
      doneOr(fixed, `/search?${query}`),
    );
  },
  booking_reminder: (lead) =>
    serviceContent(lead, '排单提醒', '打开日历', doneOr(lead.fixed, bookingPath(lead))),
} satisfies Record<MessageKind | 'archive_notice', (lead: JsonObject) => NotificationContent>;

/**
 * Without a path neither the row nor its action can be tapped. Only a literal true counts as done.
 */
const doneOr = (fixed: unknown, path: string) => (fixed === true ? undefined : path);

function serviceContent(
  { title, body }: JsonObject,
  usualTitle: string,
  label: string,
  path: string | undefined,
): NotificationContent {
  const spans = wordsOf(textOrEmpty(title) || usualTitle, body);
  return { spans, actors: [], trailing: { type: 'action', label, path }, path };
}

/**
 * The space stays even when the body is empty, so a bare title reads '摄影资讯 '.
 */
const wordsOf = (title: string, body: unknown): NotificationSpan[] => [
  { text: title, bold: true },
  { text: ` ${textOrEmpty(body)}` },
];

const deeds: Readonly<Record<DeedKind, (lead: JsonObject) => string>> = {
  like: () => '点赞了你的作品',
  follow: () => '关注了你',
  favorite: () => '收藏了你的作品',
  queue_share: ({ queue_name }) => `把例图队列「${textOrEmpty(queue_name)}」共享给了你`,
};

export function contentOf(group: NotificationGroup): NotificationContent {
  const { kind, lead, members } = group;
  // Messages return early and never reach the wording for people below.
  const message = ofKind(messages, kind);
  if (message) return message(lead);
  const trailing = trailingOf(group);
  // An ending of type 'follow' has no path of its own, so that row leads to the follower's
  // profile.
  const path = trailing && 'path' in trailing ? trailing.path : pathOfActor(lead);
  // A kind that this version doesn't know may come from the service and not from a user: it has a text of its
  // own then.
  const title = textOrEmpty(lead.title);
  // One member with an id or a name is enough to word the row as a deed of users.
  if (title && !members.some(({ actor_id, actor_name }) => actor_id || actor_name)) {
    return { spans: wordsOf(title, lead.body), actors: [], trailing, path };
  }
  // The first event of a person wins, so the lead's own name is the one shown. Members without an
  // id share the empty key and count as one person.
  const people = new Map<string, JsonObject>();
  for (const member of members) {
    const id = textOrEmpty(member.actor_id);
    if (!people.has(id)) people.set(id, member);
  }
  const actors = [...people.values()];
  const deed = (ofKind(deeds, kind) ?? deeds.like)(lead);
  // There is a first person as long as the group has a member, which the grouping functions
  // ensure.
  const [first, second] = actors.map((actor) => ({ text: actorDisplayName(actor), bold: true }));
  const names = second ? [first!, { text: '、' }, second] : [first!];
  // The number covers everyone, including the two who are named: three people read 'jia、乙 等 3
  // 人点赞了你的作品'.
  const rest = { text: actors.length > 2 ? ` 等 ${actors.length} 人${deed}` : ` ${deed}` };
  return { spans: [...names, rest], actors, trailing, path };
}

/**
 * The queue is tested before the work because a shared queue may carry an image_id too, and the
 * row should open the queue.
 */
function trailingOf({ kind, lead }: NotificationGroup): NotificationTrailing | undefined {
  const queueId = textOrEmpty(lead.queue_id);
  if (kind === 'queue_share' && queueId) {
    const path = `/mini-apps/reference-queues/${encodeURIComponent(queueId)}`;
    return { type: 'action', label: '打开', path };
  }
  const imageId = textOrEmpty(lead.image_id);
  if (imageId) {
    const path = `/artwork/${encodeURIComponent(imageId)}`;
    return { type: 'work', imageId, thumbUrl: textOrEmpty(lead.thumb_url), path };
  }
  // A has_followed_back of false is enough for the button, while null or a missing field gives
  // none.
  const userId = kind === 'follow' && hasFollowState(lead) ? actorIdOf(lead) : undefined;
  return userId === undefined ? undefined : { type: 'follow', userId };
}

/** Whether the event tells if the user follows the follower back. */
export const hasFollowState = ({ has_followed_back }: JsonObject): boolean =>
  has_followed_back !== undefined && has_followed_back !== null;

/**
 * The id of the user behind an event; `undefined` when it is no number, as for events of the service itself.
 */
export const actorIdOf = ({ actor_id }: JsonObject): number | undefined =>
  typeof actor_id === 'number' ? Math.trunc(actor_id) : undefined;

/** The path of the actor's profile. */
export function pathOfActor(actor: JsonObject): string | undefined {
  const userId = actorIdOf(actor);
  // Pads the number with zeros to ten digits: 42 becomes /profile/0000000042.
  return userId === undefined ? undefined : `/profile/${String(userId).padStart(10, '0')}`;
}
