/*
 * Answers with a user's navigation bar and page of mini apps, and takes changes to them. The store
 * holds just what a user has chosen, by user id; `replyOf` fills the gaps from `miniApps` at each
 * request, so defaults are not written into a layout. A post lets `change` alter the stored layout
 * in place and then gives the same kind of reply as the get. Membership is asked for anew each
 * time, so locks follow it without a change to the layout.
 */
import { Members } from './billing/members.ts';
import { badRequest, type CreateArea, type Json, openGet, post, Refusal } from './core/area.ts';
import { dropUsers } from './core/leavers.ts';
import { textsOf } from './core/values.ts';
import { type MiniApp, miniApps } from './mini-apps.ts';

/**
 * A missing field means "not arranged", which is not the same as an empty list: `customized` in
 * the reply tells by `slots` and `order` whether the user has a choice of their own.
 */
interface Layout {
  slots?: string[];
  order?: string[];
  pinned?: string[];
  hidden?: string[];
}

/**
 * Must be three keys of `miniApps`, as `change` asks of users too.
 */
const defaultSlots = ['search', 'following', 'ranking'];
const keys = miniApps.map(({ key }) => key);

/** Known ids, each once. */
const knownOf = (value: unknown) => [...new Set(textsOf(value))].filter((key) => keys.includes(key));

const entryOf = (app: MiniApp, isMember: boolean) => ({
  key: app.key,
  label: app.label,
  title: app.title ?? '',
  group: app.group,
  path: app.path,
  icon: app.icon,
  subs: app.subs ?? [],
  member_only: app.memberOnly === true,
  locked: app.memberOnly === true && !isMember,
});

/**
 * A user without a record gets the same reply as one with an empty layout.
 */
function replyOf(isMember: boolean, layout: Layout = {}): Json {
  const { slots = defaultSlots, order = [], pinned = [], hidden = [] } = layout;
  // A set keeps the first place of a key, so pinned ones lead, then come the user's order and the
  // rest. Pinned `history` with the order `ranking` gives history, ranking, search, following and
  // so on.
  const ordered = [...new Set([...pinned, ...order, ...keys])];
  return {
    slots: slots.map((key) => entryOf(miniApps.find((app) => app.key === key)!, isMember)),
    entries: miniApps.map((app) => entryOf(app, isMember)),
    layout: { order: [...new Set([...order, ...keys])], pinned, hidden },
    visible: ordered.filter((key) => !hidden.includes(key)),
    home_cards: miniApps.filter(({ title }) => title).map(({ key }) => key),
    customized: { slots: layout.slots !== undefined, layout: layout.order !== undefined },
    fixed: { more: { label: '更多' } },
  };
}

/**
 * The slots are checked before anything is written, so a refusal leaves the layout as it was.
 * Resets come last and win over values sent in the same body.
 */
function change(layout: Layout, body: Json, isMember: boolean): void {
  if (body.slots !== undefined) {
    // Unknown and repeated keys are gone before the count: search, search, ranking makes two and
    // is refused.
    const slots = knownOf(body.slots);
    if (slots.length !== 3) throw badRequest('导航栏需要三个不同的入口。');
    const held = layout.slots ?? defaultSlots;
    const added = slots.filter((key) => !held.includes(key));
    // An entry for members that is in the bar already may stay after the membership, while the other places
    // change.
    if (!isMember && miniApps.some((app) => app.memberOnly && added.includes(app.key))) {
      throw new Refusal(403, 'membership_required', '这个入口是高级会员功能。');
    }
    layout.slots = slots;
  }
  if (typeof body.layout === 'object' && body.layout !== null) {
    const lists = body.layout as Json;
    // Has to be set before `pinned`, which is filtered by it: a key sent in both lists ends up
    // hidden and not pinned.
    layout.hidden = knownOf(lists.hidden);
    layout.pinned = knownOf(lists.pinned).filter((key) => !layout.hidden?.includes(key));
    layout.order = knownOf(lists.order);
  }
  const reset = textsOf(body.reset);
  if (reset.includes('slots')) delete layout.slots;
  if (reset.includes('layout')) {
    delete layout.order;
    delete layout.pinned;
    delete layout.hidden;
  }
}

/** The navigation bar and the page "更多", as each user has arranged them. */
export const createNavigation: CreateArea = (context) => {
  const members = new Members(context);
  const layouts = context.store.section<Record<string, Layout>>('navigation', () => ({}));
  return {
    switches: { native_miniapps: true },
    forget: (hasLeft) => dropUsers(layouts, hasLeft),
    routes: [
      openGet('/api/app/v1/nav', ({ userId }) => replyOf(members.isMember(userId), layouts[userId])),
      post('/api/app/v1/nav', ({ userId, body }) => {
        // `change` needs an object to write into. If it then refuses, the empty record that stays
        // reads like none.
        layouts[userId] ??= {};
        change(layouts[userId], body, members.isMember(userId));
        return replyOf(members.isMember(userId), layouts[userId]);
      }),
      openGet('/api/app/v1/mini-apps', ({ userId }) => ({
        items: miniApps
          .filter(({ group }) => group !== 'core')
          .map((app) => ({
            key: app.key,
            chip: app.label,
            lines: app.subs ?? [],
            path: app.path,
            enabled: true,
            locked: app.memberOnly === true && !members.isMember(userId),
            action: '打开',
          })),
      })),
    ],
  };
};
