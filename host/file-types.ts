/*
 * Finds the content type for a file name by its extension, and judges from that type and the
 * file's length whether compressing pays, so a new table entry affects both answers.
 */
import { extname } from 'node:path';

const types: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

/**
 * Case counts: `a.min.js` gives `.js`, but `A.PNG` finds no entry and becomes
 * `application/octet-stream`.
 */
export const typeOf = (name: string): string => types[extname(name)] ?? 'application/octet-stream';

/** Pictures, videos and fonts are compressed already. */
export const isWorthPacking = (name: string, length: number): boolean =>
  length >= 1024 && /text|json|svg|wasm/.test(typeOf(name));
