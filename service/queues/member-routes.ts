/*
 * Lets the owner of a queue share it, lets members leave, and finds people to share with. Quotas
 * are reckoned for the owner, whoever asks. A new member passes through add, which checks the
 * follow and then the room before it changes the queue; departures go through leave. Answers are
 * described afresh from the queue after a change.
 */
import type { Account } from '../accounts/account.ts';
import { badRequest, get, type Json, post, Refusal, type Route, remove } from '../core/area.ts';
import { nextMoment } from '../core/moments.ts';
import { idOf, wholeOf } from '../core/read-fields.ts';
import type { Queue } from './queue.ts';
import type { QueueDesk } from './queue-desk.ts';

const describeUser = ({ id, displayName, handle, avatarUrl }: Account): Json => ({
  user_id: id,
  display_name: displayName,
  username: handle,
  avatar_url: avatarUrl,
});

/** Who shares a queue, and with whom it can be shared. */
export const memberRoutes = ({ queues, members, works, context }: QueueDesk): Route[] => {
  const { accounts, follows } = works;

  // Pairs and groups have separate limits, and both are read anew on each call, so a change in the
  // owner's membership counts at once.
  const quotaOf = (ownerId: number) => {
    const { pairQueues, groupQueues, groupPeople } = members.limitsOf(ownerId);
    const { pairs, groups } = queues.countOf(ownerId);
    return {
      multi_members: groupPeople,
      collab: { used: pairs, limit: pairQueues },
      multi: { used: groups, limit: groupQueues },
    };
  };

  // The role and is_vip are those of the reader, while the quota is the owner's. Members whose
  // account is no longer found are left out of the list.
  const describe = (queue: Queue, userId: number): Json => {
    const owner = accounts.find(queue.ownerId);
    return {
      role: queue.ownerId === userId ? 'owner' : 'member',
      is_vip: members.isMember(userId),
      members: queue.members.flatMap((member) => {
        const account = accounts.find(member.userId);
        return account ? { ...describeUser(account), status: 'accepted' } : [];
      }),
      owner: owner && describeUser(owner),
      quota: quotaOf(queue.ownerId),
    };
  };

  /** One partner is free for everybody; more are for paying members, as far as their limits go. */
  const assertRoom = ({ ownerId, members: present }: Queue): void => {
    const { multi_members, collab, multi } = quotaOf(ownerId);
    if (present.length > 0 && !members.isMember(ownerId)) {
      throw new Refusal(403, 'vip_required', '共享给更多人是高级会员功能。');
    }
    // Indexed by the members present, without the owner. The first partner needs a free pair, and
    // the second turns the pair into a group and needs a free group. From the third on the index
    // finds nothing, so the size decides: with groupPeople 5 and 3 members, 3 + 1 < 5 leaves room
    // for one more.
    const hasRoom = [collab.used < collab.limit, multi.used < multi.limit][present.length];
    if (!(hasRoom ?? present.length + 1 < multi_members))
      throw badRequest('共享名额已经用完。', 'share_limit');
  };

  const add = (queue: Queue, userId: number): void => {
    // Comes before the checks, so a repeated request succeeds even if the limit is reached by now
    // or the follow has ended.
    if (queue.members.some((member) => member.userId === userId)) return;
    // The follow must go from the new member to the owner; the owner following them is not enough.
    if (!follows.isFollowing(userId, queue.ownerId)) throw badRequest('对方没有关注你，不能共享。');
    assertRoom(queue);
    queue.members.push({ userId, at: nextMoment(context) });
  };

  const leave = (queue: Queue, leaving: number): void =>
    queues.takeOut(queue, (userId) => userId === leaving);

  const path = '/api/reference-queues/:id';
  return [
    get(`${path}/members`, (call) => describe(queues.get(idOf(call), call.userId), call.userId)),
    post(`${path}/members`, (call) => {
      const queue = queues.own(idOf(call), call.userId);
      const account = accounts.get(wholeOf(call.body.user_id) ?? 0);
      if (account.banned || account.id === call.userId) throw badRequest('不能共享给这个用户。');
      add(queue, account.id);
      return describe(queue, call.userId);
    }),
    remove(`${path}/members/:user`, (call) => {
      // Members may take out themselves, and taking out somebody else goes through the owner's
      // access below.
      const leaving = wholeOf(call.params.user);
      const id = idOf(call);
      if (leaving === call.userId) {
        // Succeeds also for a user who has left already: the request may be a retry.
        for (const queue of queues.sharedWith(leaving)) if (queue.queue_id === id) leave(queue, leaving);
        return { role: '', members: [] };
      }
      const queue = queues.own(id, call.userId);
      leave(queue, leaving ?? 0);
      return describe(queue, call.userId);
    }),

    get(`${path}/fans`, (call) => {
      const queue = queues.own(idOf(call), call.userId);
      const wanted = (call.query.get('q') ?? '').trim().replace(/^@/, '').toLowerCase();
      const fans = new Set(follows.followersOf(call.userId).map(({ userId }) => userId));
      // Without a search text the followers are listed. An exact handle also finds people who
      // don't follow the caller, whereas a part of a handle or display name finds followers alone.
      const isWanted = ({ id, displayName, handle }: Account) =>
        wanted === ''
          ? fans.has(id)
          : handle.toLowerCase() === wanted ||
            (fans.has(id) && `${handle} ${displayName}`.toLowerCase().includes(wanted));
      // Strangers found by their handle are kept and marked with follows: false, so the reader can
      // tell why sharing with them would be refused.
      const found = accounts.all.filter((one) => !one.banned && one.id !== call.userId && isWanted(one));
      return {
        fans: found.map((account) => ({
          ...describeUser(account),
          follows: fans.has(account.id),
          shared: queue.members.some(({ userId }) => userId === account.id),
        })),
      };
    }),
  ];
};
