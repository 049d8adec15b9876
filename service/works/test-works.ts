/*
 * Starts a service for a test, signs in two accounts and hands back helpers that send requests as
 * one of three people. The helpers build on each other: `works` and `walk` read through `get`, and
 * `get` goes through `call`, where a person's name is turned into a token. The caller owns the
 * service and has to close it.
 */
import type { Json } from '../core/area.ts';
import type { ServiceOptions } from '../main.ts';
import { startService } from '../test-service.ts';

export interface ListedWork extends Json {
  readonly image_id: string;
  readonly uploader_id: number;
  readonly like_count: number;
  readonly tags: readonly { readonly tag_id: number }[];
}

type Who = 'demo' | 'other' | 'guest';

/** The service with three people who look at works: the demo account, somebody else, and a guest. */
export async function openWorks(options?: Partial<ServiceOptions>) {
  const service = await startService(options);
  const { access_token: demo } = await service.signIn();
  const { access_token: other } = await service.signIn('13800138008');
  // A guest has no token, so `call` passes `undefined` for one.
  const people = { demo, other, guest: undefined };
  const call = (
    who: Who,
    method: string,
    path: string,
    body?: Json | FormData,
    headers?: Record<string, string>,
  ) => service.call(method, path, { token: people[who], body, headers });

  const get = async (who: Who, path: string): Promise<Json> => (await call(who, 'GET', path)).json;
  const works = async (who: Who, path: string) => (await get(who, path)).items as ListedWork[];

  /** All works of a list, page after page; `between` runs after each page. */
  async function walk(who: Who, path: string, between?: (page: number) => Promise<unknown>) {
    const all: ListedWork[] = [];
    // `URL` needs a host to parse a path; only path and query are sent on.
    const page = new URL(path, 'https://service');
    for (let number = 1; ; number++) {
      const reply = await get(who, page.pathname + page.search);
      all.push(...(reply.items as ListedWork[]));
      if (!reply.has_more) return { all, total: reply.total };
      page.searchParams.set('cursor', String(reply.next_cursor));
      // Runs before the next page is asked for, so its changes fall between two pages; after the
      // last page it doesn't run.
      await between?.(number);
    }
  }
  return { service, call, get, works, walk };
}

export const idsOf = (works: readonly ListedWork[]): string[] => works.map((work) => work.image_id);
