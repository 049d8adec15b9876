import {
  asJsonMap,
  asJsonMapList,
  isJsonObject,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';

/** A member of a queue, or a user who could become one. */
export const readQueueUser = (json: JsonObject) => ({
  id: jsonIntOrNull(json.user_id),
  name: textOrEmpty(json.display_name) || textOrEmpty(json.username),
  handle: textOrEmpty(json.username),
  avatarUrl: textOrEmpty(json.avatar_url),
  hasAccepted: json.status === 'accepted',
  // Only replies with fans have these two fields.
  isShared: json.shared === true,
  isFollower: json.follows !== false,
});
export type QueueUser = Readonly<ReturnType<typeof readQueueUser>>;

function readUse(value: unknown) {
  const { used, limit } = asJsonMap(value);
  return { used: jsonIntOrNull(used), limit: jsonIntOrNull(limit) };
}
export type QuotaUse = Readonly<ReturnType<typeof readUse>>;

/** The people who share a queue, and the user's own role. */
export function readQueueMembers(reply: JsonObject) {
  const quota = asJsonMap(reply.quota);
  return {
    isOwner: reply.role === 'owner',
    isVip: reply.is_vip === true,
    owner: isJsonObject(reply.owner) ? readQueueUser(reply.owner) : undefined,
    /** The members, without the owner. */
    members: asJsonMapList(reply.members).map(readQueueUser),
    quota: {
      /** Queues that their owner shares with one other, and with several. */
      pairs: readUse(quota.collab),
      groups: readUse(quota.multi),
      /** How many may use one queue, its owner included. */
      people: jsonIntOrNull(quota.multi_members),
    },
  };
}
export type QueueMembers = Readonly<ReturnType<typeof readQueueMembers>>;
