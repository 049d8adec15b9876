import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { demoAccount } from './accounts/samples.ts';
import type { Json } from './core/area.ts';
import { createService, type ServiceOptions } from './main.ts';

export interface Reply {
  readonly status: number;
  readonly headers: Headers;
  readonly text: string;
  /** The reply as JSON; empty for anything else. */
  readonly json: Json & { readonly code?: string; readonly message?: string };
}

export interface CallOptions {
  readonly body?: Json | FormData;
  readonly token?: string;
  readonly headers?: Record<string, string>;
}

/** The service on a free port, with a clock to turn and its messages to read. Close it after use. */
export async function startService(options: Partial<ServiceOptions> = {}) {
  const dataFolder = options.dataFolder ?? mkdtempSync(join(tmpdir(), 'tavlo-service-'));
  const clock = { now: new Date('2026-11-14T10:00:00+08:00') };
  const messages: string[] = [];
  const service = createService({
    now: () => clock.now,
    log: (line) => messages.push(line),
    ...options,
    dataFolder,
  });
  const server = createServer({ maxHeaderSize: 128 * 1024 }, service.handle);
  // A busy machine may take longer between two requests than connections usually stay open.
  server.keepAliveTimeout = 60_000;
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  const call = async (method: string, path: string, { body, token, headers }: CallOptions = {}) => {
    const isForm = body instanceof FormData;
    const response = await fetch(base + path, {
      method,
      redirect: 'manual',
      headers: {
        ...(body && !isForm && { 'content-type': 'application/json' }),
        ...(token !== undefined && { authorization: `Bearer ${token}` }),
        ...headers,
      },
      body: isForm ? body : body && JSON.stringify(body),
    });
    const text = await response.text();
    const isJson = response.headers.get('content-type')?.startsWith('application/json');
    const reply: Reply = {
      status: response.status,
      headers: response.headers,
      text,
      json: isJson ? JSON.parse(text) : {},
    };
    return reply;
  };

  return {
    base,
    dataFolder,
    clock,
    messages,
    faults: service.faults,
    call,
    pass: (minutes: number) => {
      clock.now = new Date(clock.now.getTime() + minutes * 60_000);
    },
    /** Signs in and gives the reply with its tokens; the demo account unless another is named. */
    signIn: async (account: string = demoAccount.account, userAgent = '') => {
      const device = { device_type: 'phone', device_name: 'Android' };
      const body = { email: account, password: demoAccount.password, ...device };
      const headers = { 'user-agent': userAgent };
      const { json } = await call('POST', '/api/app/v1/auth/login', { body, headers });
      return json as Json & { access_token: string; refresh_token: string };
    },
    /** The last verification code that the service has sent. */
    lastCode: () =>
      /验证码 (\d{6})/.exec(messages.findLast((line) => line.includes('验证码 ')) ?? '')?.[1] ?? '',
    close: async ({ keepData = false } = {}) => {
      await service.close();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
      if (!keepData) rmSync(dataFolder, { recursive: true, force: true });
    },
  };
}
