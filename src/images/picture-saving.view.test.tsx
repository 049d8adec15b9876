/*
 * Plays picture saving through with a platform whose sheet ends as each table row dictates.
 * Pictures are added first, then finishing opens the sheet, and a button may be tapped before the
 * result arrives. Words shown and platform calls are compared together.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { PictureSheetEnd } from '../platform/dependencies.ts';
import { layers } from '../ui/layers/layer-stack.ts';
import { LayerHost } from '../ui/layers/layers.tsx';
import { showView } from '../ui/test-view.ts';
import { PictureSaving } from './picture-saving.tsx';

// Waits for the layers to be gone, so that one row's question can't be found by the next.
afterEach(() => vi.waitUntil(() => layers.layers.length === 0));

const picture = (name: string) => ({ bytes: new Uint8Array(1), name, type: 'image/png' });

test.each<[string, PictureSheetEnd[], string | undefined, string | undefined, string[]]>([
  ['at once', ['done'], undefined, '已完成', ['sheet a b']],
  ['closed by the user', ['closed'], undefined, undefined, ['sheet a b']],
  ['too long after the tap', ['late', 'done'], 'picture-sheet-open', '已完成', ['sheet a b', 'sheet a b']],
  ['too late, and not wanted any more', ['late'], 'picture-sheet-cancel', undefined, ['sheet a b']],
  [
    'where there is none',
    ['unavailable'],
    undefined,
    '已保存到“文件”里的“下载”',
    ['sheet a b', 'file a', 'file b'],
  ],
])("all pictures go into the phone's own sheet: %s", async (_, ends, tapped, message, expected) => {
  showView(<LayerHost>.</LayerHost>);
  const seen: string[] = [];
  const saving = new PictureSaving({
    saveImage: async (_bytes, name) => {
      seen.push(`file ${name}`);
      return 'saved';
    },
    openPictureSheet: async (files) => {
      seen.push(['sheet', ...files.map(({ name }) => name)].join(' '));
      // One entry is used up per opening, so a row needs as many ends as openings it expects.
      return ends.shift()!;
    },
  });
  // The list is still empty after both additions: nothing opens before `finish`.
  expect([await saving.add(picture('a')), await saving.add(picture('b')), seen]).toEqual([
    'saved',
    'saved',
    [],
  ]);
  // Not awaited here, because after 'late' it depends on the tap below.
  const finished = saving.finish();
  if (tapped) await page.getByTestId(tapped).click();
  const words = await finished;
  expect([words && words.done + words.place, seen]).toEqual([message, expected]);
});
