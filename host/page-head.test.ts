/*
 * Runs sample pages and content policies through the page head code and compares the exact text
 * that comes out. Each page and piece size gets a fresh stream, as one stream inserts its element
 * only once. The policy cases share no state.
 */
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { adaptPolicies, HeadInsertion } from './page-head.ts';

test('the script stands before all that a page brings, however the page begins and arrives', async () => {
  // The "|" marks where the script belongs.
  const pages = [
    '<!DOCTYPE html><html lang="zh" data-x="a>b"><head data-y>|<title>页面</title>',
    '\n<!-- <head> <script> --><html>\n<head>\n|<script>first()</script>',
    '<!doctype html>|<title>no head</title><h1>text</h1>',
    '|<header>none of all</header>',
    '|plain text',
    '<html><head>|',
  ];
  for (const page of pages) {
    const bytes = Buffer.from(page.replace('|', ''));
    for (const size of [1, 7, bytes.length]) {
      // Size 1 also cuts inside the multi-byte characters of the title. The last piece may be
      // shorter: 10 bytes by 7 give pieces of 7 and 3.
      const pieces = Array.from({ length: Math.ceil(bytes.length / size) }, (_, index) =>
        bytes.subarray(index * size, (index + 1) * size),
      );
      const changed = Readable.from(pieces).pipe(new HeadInsertion('|'));
      expect(await text(changed)).toBe(page);
    }
  }
});

test('a content policy lets the script pass and nothing else that it refused', () => {
  const own = ['https://www.tavlo.test', 'https://tavlo.test'];
  const hash = `'sha256-AvyuiL0SD1mVY3NNxR+V2uo+lhk6RMFrytWmRt6CrJQ='`;
  // A hash would make browsers ignore 'unsafe-inline', so that policy gets none. 'none' has to go
  // once a hash joins it.
  const cases: Readonly<Record<string, string>> = {
    "default-src 'none'; frame-ancestors 'none'": `default-src ${hash}`,
    "script-src 'nonce-a' 'strict-dynamic'; img-src https:": `script-src 'nonce-a' 'strict-dynamic' ${hash}; img-src https: 'self'`,
    "script-src 'unsafe-inline' www.tavlo.test": "script-src 'unsafe-inline' www.tavlo.test 'self'",
    "img-src 'self'; upgrade-insecure-requests": "img-src 'self'",
  };
  for (const [policy, adapted] of Object.entries(cases)) {
    expect(adaptPolicies(policy, 'run()', own)).toBe(adapted);
  }
});
