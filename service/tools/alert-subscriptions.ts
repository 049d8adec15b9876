/*
 * Keeps each user's choice of cities, alert types and radius, and turns the current alerts into
 * notifications for that user. Saving replaces the choice but carries over the times at which
 * alerts reached the user. Reading filters the shared list from alertsAt by the stored choice, so
 * no alerts are stored per user, only those times.
 */
import { regionByCode } from '../catalog/regions.ts';
import { badRequest, type Json, type ServiceContext } from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';
import { nextMoment } from '../core/moments.ts';
import { kilometresBetween } from '../core/position.ts';
import { chinaDay, wholeOf } from '../core/read-fields.ts';
import { textsOf } from '../core/values.ts';
import { alertGroups } from './alert-seasons.ts';
import { alertsAt, type PhotoAlert } from './alerts.ts';
import { positionOfCity } from './city-positions.ts';

const maxCities = 10;
/** Distances around the chosen cities, in kilometres; 0 means the cities alone. */
const radiusChoices = [0, 50, 100, 200, 300];

export const alertOptions = {
  groups: alertGroups,
  radius_choices: radiusChoices,
  max_cities: maxCities,
  subscription_notice: '所选城市和周边有新的奇景或花季时，会在通知的“资讯”里提醒你。',
  feed_notice: '日期按往年估计，出发前看一眼当地的最新消息。',
};

interface Subscription {
  readonly cities: readonly string[];
  readonly types: readonly number[];
  readonly radius: number;
  /**
   * Set anew by each save; alerts that ended before this day do not become notices unless they had
   * already reached the user.
   */
  readonly savedAt: number;
  /** When each alert came to the user. */
  readonly reached: Record<number, number>;
}

/**
 * A city without a known position is infinitely far away, so no radius takes it in.
 */
function distanceBetween(one: string, other: string): number {
  const [from, to] = [positionOfCity(one), positionOfCity(other)];
  return from && to ? kilometresBetween(from.position, to.position) : Infinity;
}

/**
 * An empty list of types means all types. The cities are compared by code first, so a chosen city
 * matches even when its position is unknown.
 */
const isWanted = ({ cities, types, radius }: Subscription, { city, type }: PhotoAlert): boolean =>
  (types.length === 0 || types.includes(type)) &&
  cities.some((one) => one === city || distanceBetween(one, city) <= radius);

const knownTypes = alertGroups.flatMap(({ types }) => types.map(({ code }): number => code));

/** The users' subscriptions to photo alerts. */
export class AlertSubscriptions {
  readonly #context: ServiceContext;

  constructor(context: ServiceContext) {
    this.#context = context;
  }

  /**
   * The methods below change the object returned here in place; there is no separate step that
   * writes it back.
   */
  get #all(): Record<number, Subscription> {
    return this.#context.store.section('alert_subscriptions', () => ({}));
  }

  forget(hasLeft: HasLeft): void {
    dropUsers(this.#all, hasLeft);
  }

  /**
   * A stored entry may have an empty list of cities, so its mere existence does not count as a
   * subscription.
   */
  has(userId: number): boolean {
    return (this.#all[userId]?.cities.length ?? 0) > 0;
  }

  describe(userId: number): Json {
    const { cities = [], types = [], radius = 0 } = this.#all[userId] ?? {};
    // A stored code that the region list does not know is dropped from the reply but stays in the
    // store.
    const chosen = cities.flatMap((code) => {
      const region = regionByCode(code);
      return region ? { code, name: region.short, province: region.parent_name } : [];
    });
    return {
      subscription: { cities: chosen, type_codes: types, radius_km: radius },
      options: alertOptions,
    };
  }

  /** Leaves out unknown cities and types. Without a city nothing is subscribed. */
  save(userId: number, body: Json): void {
    // Duplicates go before the count, so naming one city twice uses one of the ten places. Only
    // regions of level 2 are kept.
    const cities = [...new Set(textsOf(body.city_codes))].filter((code) => regionByCode(code)?.level === 2);
    if (cities.length > maxCities) throw badRequest(`最多订阅 ${maxCities} 个城市。`);
    const radius = wholeOf(body.radius_km) ?? 0;
    if (!radiusChoices.includes(radius)) throw badRequest('请重新选择周边范围。');
    const types = Array.isArray(body.type_codes) ? body.type_codes.map(wholeOf) : [];
    // Types are stored in the order of knownTypes, not in the order sent. The old reached times
    // are kept, so changing the subscription does not make earlier notices look new.
    this.#all[userId] = {
      cities,
      types: knownTypes.filter((code) => types.includes(code)),
      radius,
      savedAt: nextMoment(this.#context),
      reached: this.#all[userId]?.reached ?? {},
    };
  }

  alertsFor(userId: number): PhotoAlert[] {
    const subscription = this.#all[userId];
    if (!subscription || !this.has(userId)) return [];
    return alertsAt(this.#context.now()).filter((alert) => isWanted(subscription, alert));
  }

  /**
   * The user's alerts as notifications. Each has the time when it was published, or of the subscription if
   * that came later.
   */
  noticesFor(userId: number) {
    const subscription = this.#all[userId];
    if (!subscription) return [];
    const { savedAt, reached } = subscription;
    // The ends of alerts are China days, so the moment of saving is turned into one too before the
    // two are compared as text.
    const since = chinaDay(new Date(savedAt));
    return this.alertsFor(userId)
      .filter(({ id, endsOn }) => id in reached || endsOn >= since)
      .map(({ id, title, body, publishedAt }) => {
        // The first reading fixes the time in the stored subscription, and later ones reuse it. An
        // alert published on 1 October for a subscription saved on 5 October gets the 5th, and
        // keeps it after another save.
        reached[id] ??= Math.max(publishedAt, savedAt);
        const link = `/mini-apps/photo-calendar/alerts/${id}`;
        return { kind: 'photo_alert' as const, createdAt: reached[id], title, body, link };
      });
  }
}
