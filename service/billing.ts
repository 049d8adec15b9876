import { type CreateArea, get } from './core/area.ts';

export const quotas = {
  free: { shoot_queues: 5, shoot_queue_items: 60 },
  vip: { shoot_queues: 50, shoot_queue_items: 300 },
};

/** Membership as the drawer shows it; nobody is a member yet. */
export const createBilling: CreateArea = () => ({
  routes: [
    get('/api/billing/account', () => ({
      entitlement: { tier: 'FREE', tier_code: '0', quotas: quotas.free },
      catalog: { quotas },
    })),
  ],
});
