import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { type Host, type HostOptions, startHost } from './start-host.ts';

export type Answer = (request: IncomingMessage, response: ServerResponse) => unknown;

/** A host on a free port in front of a service that answers with `answer`; both end with the test. */
export async function startTestHost(answer: Answer, changes: Partial<HostOptions> = {}): Promise<Host> {
  const clientFolder = makeClient({ 'index.html': '<html><head></head><body>app</body></html>' });
  const handle = (request: IncomingMessage, response: ServerResponse) => void answer(request, response);
  const service = { handle, close: () => {} };
  const host = await startHost({ port: 0, clientFolder, service, ...changes });
  onTestFinished(() => host.close());
  return host;
}

/** A folder of built files, as the host serves them. */
export function makeClient(files: Readonly<Record<string, string>>): string {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-client-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, 'assets'));
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  return folder;
}
