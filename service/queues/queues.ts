/*
 * Puts the area together: one QueueDesk serves the routes of queues, members and the picker, and a
 * PlanDesk built on that same desk serves those of plans, so both sides work on the same queues.
 */
import type { CreateArea } from '../core/area.ts';
import { memberRoutes } from './member-routes.ts';
import { pickerRoutes } from './picker.ts';
import { PlanDesk } from './plan-desk.ts';
import { planPages } from './plan-pages.ts';
import { planPictureRoutes } from './plan-picture.ts';
import { planRoutes } from './plan-routes.ts';
import { polishRoutes } from './polish.ts';
import { QueueDesk } from './queue-desk.ts';
import { queueRoutes } from './queue-routes.ts';

/** Reference queues, those who share them, and the plans for their shoots. */
export const createQueues: CreateArea = (context) => {
  const desk = new QueueDesk(context);
  const plans = new PlanDesk(desk);
  return {
    // Only the queues are told who has left; plans lie within them, as `Queue.plan`.
    forget: (hasLeft) => desk.queues.forget(hasLeft),
    routes: [
      ...queueRoutes(desk),
      ...memberRoutes(desk),
      ...pickerRoutes(desk),
      ...planRoutes(plans),
      ...planPictureRoutes(plans),
      ...planPages(plans),
      ...polishRoutes(plans),
    ],
  };
};
