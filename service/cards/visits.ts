/*
 * Records views and taps on creators' cards and sums them up for the creators. A hit comes in by
 * the open route, is checked against the card's owner and blocks, and is stored by Visits under
 * the owner's id. The stats route reads the same lists and works out its figures anew for the
 * period asked. Days are those of China and are compared as strings, so their form has to sort by
 * date.
 */
import { addDays } from '../../src/values/days.ts';
import { get, type Json, openPost, Refusal, type Route, type ServiceContext } from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';
import { addNewest, dropFrom } from '../core/lists.ts';
import { chinaDay, wholeOf } from '../core/read-fields.ts';
import { textOf } from '../core/values.ts';
import { kindOf } from './block-catalogue.ts';
import { sampleHits } from './sample-hits.ts';
import { platformOf } from './shown-blocks.ts';
import type { CardDesk } from './shown-card.ts';

export interface Hit {
  readonly day: string;
  readonly userId: number;
  readonly event: 'view' | 'click';
  /** The block that was tapped; 0 for a view. */
  readonly block: number;
  readonly source: 'site' | 'qr' | 'direct';
}

const sources = ['direct', 'qr', 'site'] as const;
/**
 * The first period is also the answer to a missing or unknown number of days, so it has to be a
 * free one.
 */
const periods = [
  { days: 7, isFree: true },
  { days: 30, isFree: false },
  { days: 90, isFree: false },
];

/** Older visits are deleted: no period shows them. */
const keptDays = Math.max(...periods.map(({ days }) => days));
/** The most hits that are stored of one visitor on one day: no person taps more often. */
const mostADay = 200;

/** Who has looked at which card, and what they tapped there. */
export class Visits {
  readonly #context: ServiceContext;

  constructor(context: ServiceContext) {
    this.#context = context;
  }

  get today(): string {
    return chinaDay(this.#context.now());
  }

  get #all(): Record<string, Hit[]> {
    return this.#context.store.section('card-hits', () => sampleHits(this.today));
  }

  /**
   * People who left go from both sides: as owners with their whole list, and as visitors from the
   * lists of others.
   */
  forget(hasLeft: HasLeft): void {
    dropUsers(this.#all, hasLeft);
    for (const hits of Object.values(this.#all)) dropFrom(hits, ({ userId }) => hasLeft(userId));
  }

  of(ownerId: number): readonly Hit[] {
    return this.#all[ownerId] ?? [];
  }

  add(ownerId: number, hit: Omit<Hit, 'day'>): void {
    const day = this.today;
    this.#all[ownerId] ??= [];
    const hits = this.#all[ownerId];
    // Today counts as one of the kept days: with 90 of them, the first is 89 days ago.
    const first = addDays(day, 1 - keptDays);
    dropFrom(hits, (one) => one.day < first);
    // Views and taps share one limit, which holds for a visitor on one card and one day.
    const isAlike = (one: Hit) => one.day === day && one.userId === hit.userId;
    addNewest(hits, { day, ...hit }, mostADay, isAlike);
  }
}

/** Who has looked at a card, and what they tapped there. */
export function visitRoutes({ context, book, members }: CardDesk): Route[] {
  const visits = new Visits(context);
  const describe = (ownerId: number, days: number): Json => {
    const first = addDays(visits.today, 1 - days);
    const hits = visits.of(ownerId).filter(({ day }) => day >= first);
    const views = hits.filter(({ event }) => event === 'view');
    const clicks = hits.filter(({ event }) => event === 'click');
    // A button is named by its label, else its title, else its platform or kind. Taps on blocks
    // that have since been removed still count in the total, so the buttons may add up to less.
    const buttons = book.of(ownerId).blocks.map(({ block_id, block_type, config }) => ({
      label:
        textOf(config.label) ||
        textOf(config.title) ||
        (block_type === 'link' ? platformOf(config).label : kindOf(block_type)?.label),
      clicks: clicks.filter(({ block }) => block === block_id).length,
    }));
    return {
      totals: {
        views: views.length,
        visitors: new Set(views.map(({ userId }) => userId)).size,
        clicks: clicks.length,
      },
      daily: Array.from({ length: days }, (_, index) => {
        // For 7 days the list runs from six days ago up to today.
        const day = addDays(first, index);
        return { day, views: views.filter((hit) => hit.day === day).length };
      }),
      sources: Object.fromEntries(
        sources.map((source) => [source, views.filter((hit) => hit.source === source).length]),
      ),
      buttons: buttons.filter((button) => button.clicks > 0),
    };
  };

  return [
    openPost('/api/app/v1/card-stats/hit', ({ body, userId }) => {
      const owner = book.ownerOf(textOf(body.u));
      // A source that is not in the list counts as site.
      const source = sources.find((one) => one === body.s) ?? 'site';
      const block = wholeOf(body.b) ?? 0;
      const event = body.e === 'click' ? 'click' : 'view';
      // A tap has to name a block that is on this owner's card now; a view needs none.
      const isKnown = event === 'view' || book.of(owner.id).blocks.some(({ block_id }) => block_id === block);
      // Neither guests nor the owner count.
      if (userId !== 0 && userId !== owner.id && isKnown) {
        visits.add(owner.id, { userId, event, block, source });
      }
      // The answer is the same whether the hit was counted or not.
      return {};
    }),

    get('/api/creator/stats', ({ query, userId }) => {
      const isAllowed = ({ isFree }: (typeof periods)[number]) => isFree || members.isMember(userId);
      // Asking for 30 finds that period; asking for 8, or for nothing, gives 7 days.
      const period = periods.find(({ days }) => days === wholeOf(query.get('days'))) ?? periods[0]!;
      if (!isAllowed(period)) {
        throw new Refusal(403, 'membership_required', '会员可以查看 30 天和 90 天的数据。');
      }
      // Periods that are not allowed are listed too, marked as such.
      const options = periods.map((one) => ({ days: one.days, allowed: isAllowed(one) }));
      return { options, ...describe(userId, period.days) };
    }),
  ];
}
