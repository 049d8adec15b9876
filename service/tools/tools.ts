/*
 * Assembles one area of the service: its switches, its clean-up for users who have left and the
 * routes of three builders, all drawn from the same context.
 */
import type { CreateArea } from '../core/area.ts';
import { AlertSubscriptions } from './alert-subscriptions.ts';
import { conditionRoutes } from './conditions.ts';
import { photoAlertRoutes } from './photo-alerts.ts';
import { photoCalendarRoutes } from './photo-calendar.ts';

/** The photo calendar, shooting conditions and photo alerts. */
export const createTools: CreateArea = (context) => ({
  switches: { native_photo_calendar: true, native_photo_alerts: true },
  // Builds an instance for this one call, so nothing may depend on fields of an earlier one.
  forget: (hasLeft) => new AlertSubscriptions(context).forget(hasLeft),
  routes: [...photoCalendarRoutes(context), ...conditionRoutes(context), ...photoAlertRoutes(context)],
});
