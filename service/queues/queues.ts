import type { CreateArea } from '../core/area.ts';
import { memberRoutes } from './member-routes.ts';
import { pickerRoutes } from './picker.ts';
import { QueueDesk } from './queue-desk.ts';
import { queueRoutes } from './queue-routes.ts';

/** Reference queues, those who share them, and the plans for their shoots. */
export const createQueues: CreateArea = (context) => {
  const desk = new QueueDesk(context);
  return {
    routes: [...queueRoutes(desk), ...memberRoutes(desk), ...pickerRoutes(desk)],
  };
};
