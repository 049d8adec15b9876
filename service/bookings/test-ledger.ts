import type { Json } from '../core/area.ts';
import type { ServiceOptions } from '../main.ts';
import { startService } from '../test-service.ts';

export interface Row extends Json {
  readonly booking_id: number;
  readonly event_id: number;
  readonly updated_at: string;
}

/** The service with someone signed in; replies come as JSON, with their status beside the fields. */
export async function openLedger(account?: string, options: Partial<ServiceOptions> = {}) {
  const service = await startService(options);
  let { access_token: token } = await service.signIn(account);
  const call = async (method: string, path: string, body?: Json | FormData) => {
    const given = path.startsWith('/') ? path : `/api/bookings/${path}`;
    const reply = await service.call(method, given, { token, ...(body && { body }) });
    // biome-ignore lint/suspicious/noExplicitAny: tests look into replies of every shape
    return { status: reply.status, ...reply.json } as any;
  };
  return {
    service,
    token,
    /** Lets time pass, and signs in again, as a session ends within a day. */
    pass: async (minutes: number) => {
      service.pass(minutes);
      token = (await service.signIn(account)).access_token;
    },
    get: (path: string) => call('GET', path),
    post: (path: string, body: Json | FormData = {}) => call('POST', path, body),
    put: (path: string, body: Json) => call('PUT', path, body),
    remove: (path: string) => call('DELETE', path),
    bytes: async (path: string) => {
      const response = await fetch(service.base + path, { headers: { authorization: `Bearer ${token}` } });
      return {
        type: response.headers.get('content-type'),
        bytes: new Uint8Array(await response.arrayBuffer()),
      };
    },
    addOrder: async (fields: Json): Promise<Row> => (await call('POST', 'orders', fields)).booking,
    addEvent: async (fields: Json): Promise<number> => (await call('POST', 'events', fields)).event.event_id,
    close: () => service.close(),
  };
}

export type OpenLedger = Awaited<ReturnType<typeof openLedger>>;

/** An account without any booking. */
export const newcomer = '13800138008';
export const today = '2026-11-14';
