import type { HomeTool } from '../../feed/home/tool-banners.ts';
import { asJsonMap, asJsonMapList, asStringList, type JsonObject, textOrEmpty } from '../../values/json.ts';
import type { TabSlot } from '../navigation/main-tabs.ts';

/** Something that can stand in the navigation bar or on the page "更多". */
export interface MiniAppEntry extends TabSlot {
  readonly chip: string;
  readonly title: string;
  readonly group: string;
  readonly subs: readonly string[];
  readonly memberOnly: boolean;
  readonly locked: boolean;
}

/** How the user has arranged the page "更多". */
export interface PageOrder {
  readonly order: readonly string[];
  readonly pinned: readonly string[];
  readonly hidden: readonly string[];
}

export interface MiniAppsLayout extends PageOrder {
  /** What stands in the navigation bar; only three can be used. */
  readonly slots: readonly MiniAppEntry[];
  readonly entries: readonly MiniAppEntry[];
  /** What the page shows, in this order, as the service worked it out. */
  readonly visible: readonly string[];
  /** What the home page offers, in this order. */
  readonly homeCards: readonly string[];
  readonly slotsCustomized: boolean;
  readonly moreLabel: string;
}

export function readMiniAppsLayout(reply: JsonObject): MiniAppsLayout {
  const lists = asJsonMap(reply.layout);
  return {
    slots: asJsonMapList(reply.slots).map(readMiniAppEntry),
    entries: asJsonMapList(reply.entries).map(readMiniAppEntry),
    order: asStringList(lists.order),
    pinned: asStringList(lists.pinned),
    hidden: asStringList(lists.hidden),
    visible: asStringList(reply.visible),
    homeCards: asStringList(reply.home_cards),
    slotsCustomized: asJsonMap(reply.customized).slots === true,
    moreLabel: textOrEmpty(asJsonMap(asJsonMap(reply.fixed).more).label) || '更多',
  };
}

function readMiniAppEntry(item: JsonObject): MiniAppEntry {
  const path = textOrEmpty(item.path);
  const label = textOrEmpty(item.label);
  return {
    id: textOrEmpty(item.key),
    label,
    chip: textOrEmpty(item.chip) || label,
    title: textOrEmpty(item.title),
    group: textOrEmpty(item.group),
    path,
    href: textOrEmpty(item.href) || path,
    icon: asStringList(item.icon),
    subs: asStringList(item.subs),
    memberOnly: item.member_only === true,
    locked: item.locked === true,
  };
}

/** Entries of the drawer, which the page "更多" leaves out. */
export const reservedIds: ReadonlySet<string> = new Set(['favorites', 'history', 'library', 'creator_card']);

const builtInSlots = ['search', 'following', 'ranking'];

/** The three entries of the navigation bar; none when the service names another number. */
export const slotsOf = (layout: MiniAppsLayout | undefined): readonly MiniAppEntry[] =>
  layout?.slots.length === 3 ? layout.slots : [];

export const entryWithId = (layout: MiniAppsLayout, id: string): MiniAppEntry | undefined =>
  layout.entries.find((entry) => entry.id === id);

/** The entries of the home page; ids without an entry are left out. */
export const homeToolEntries = (layout: MiniAppsLayout): readonly HomeTool[] =>
  layout.homeCards.flatMap((id): HomeTool[] => {
    const entry = entryWithId(layout, id);
    if (!entry) return [];
    const { chip, href, icon, subs, title } = entry;
    return [{ id, title: chip, subtitle: title || subs.join(' · '), path: href, icon }];
  });

/** Those that the page "更多" may show: not what the drawer or the navigation bar has already. */
export function pageIds(layout: MiniAppsLayout, ids: readonly string[]): string[] {
  const slots = slotsOf(layout);
  const inBar = slots.length ? slots.map(({ id }) => id) : builtInSlots;
  return ids.filter((id) => !reservedIds.has(id) && !inBar.includes(id));
}
