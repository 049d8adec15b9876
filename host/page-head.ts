import { createHash } from 'node:crypto';
import { Transform, type TransformCallback } from 'node:stream';
import type { WebPageSettings } from '../src/platform/web-page-messages.ts';
import { watchLinks } from './page-links.ts';
import { pageScript } from './page-script.ts';
import { runShellScript } from './shell-scripts.ts';
import { toBrowserCookie } from './web-cookies.ts';

/** The script that stands first in a page's head. */
export const headScript = (settings: WebPageSettings): string =>
  `(${pageScript})(${JSON.stringify(settings)}, { ${tools} })`.replaceAll(/<(?=\/script|!--)/gi, '\\x3c');

const tools = Object.entries({ toBrowserCookie, runShellScript, watchLinks })
  .map(([name, tool]) => `${name}: ${tool}`)
  .join(', ');

// All that may stand before the content of the head.
const beforeHead =
  /^(?:\u00ef\u00bb\u00bf)?(?:\s+|<!--[\s\S]*?-->|<!doctype[^>]*>|<(?:html|head)(?=[\s>])(?:"[^"]*"|'[^']*'|[^>"'])*>)*/i;
const maxSearched = 16 * 1024;

/** Puts an element first into the head of the page that flows through. */
export class HeadInsertion extends Transform {
  readonly #element: string;
  #start: Buffer | undefined = Buffer.alloc(0);

  constructor(element: string) {
    super();
    this.#element = element;
  }

  override _transform(piece: Buffer, _encoding: string, done: TransformCallback): void {
    if (!this.#start) {
      done(null, piece);
      return;
    }
    this.#start = Buffer.concat([this.#start, piece]);
    const text = this.#start.toString('latin1');
    const { length } = beforeHead.exec(text)![0];
    // Only once other content follows is it certain that no `<head>` tag is still to come.
    const isCertain = /^(?:[^<]|<[^!h])/i.test(text.slice(length)) || text.length > maxSearched;
    if (isCertain) this.#insert(length);
    done();
  }

  override _flush(done: TransformCallback): void {
    if (this.#start) this.#insert(beforeHead.exec(this.#start.toString('latin1'))![0].length);
    done();
  }

  #insert(at: number): void {
    const start = this.#start!;
    this.#start = undefined;
    this.push(Buffer.concat([start.subarray(0, at), Buffer.from(this.#element), start.subarray(at)]));
  }
}

/**
 * Adapts the service's content security policies: the page runs under the host's origin, with the host's
 * script in it.
 */
export const adaptPolicies = (policies: string, script: string, ownOrigins: readonly string[]): string =>
  policies
    .split(',')
    .map((policy) => adaptPolicy(policy, script, ownOrigins))
    .join(', ');

const droppedDirectives = /^(frame-ancestors|report-.*|upgrade-insecure-requests|block-all-mixed-content)$/i;

function adaptPolicy(policy: string, script: string, ownOrigins: readonly string[]): string {
  const own = new Set(ownOrigins.flatMap((origin) => [origin, new URL(origin).host]));
  const directives = new Map<string, readonly string[]>();
  for (const directive of policy.split(';')) {
    const [name = '', ...sources] = directive.trim().split(/\s+/);
    if (!name || droppedDirectives.test(name)) continue;
    // Where the policy allows the service's own origin, the page needs the host's as well.
    const isOwn = sources.some((source) => source === 'https:' || own.has(source));
    directives.set(name.toLowerCase(), isOwn ? [...sources, "'self'"] : sources);
  }
  const name = ['script-src-elem', 'script-src', 'default-src'].find((one) => directives.has(one));
  const sources = name ? directives.get(name)! : [];
  const isStrict = !sources.includes("'unsafe-inline'") || sources.some((one) => /^'(sha|nonce-)/.test(one));
  if (name && isStrict) {
    const digest = createHash('sha256').update(script).digest('base64');
    directives.set(name, [...sources.filter((one) => one !== "'none'"), `'sha256-${digest}'`]);
  }
  return [...directives].map((directive) => directive.flat().join(' ')).join('; ');
}
