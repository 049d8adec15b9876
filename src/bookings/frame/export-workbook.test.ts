/*
 * Runs the export against several answers of the service and outcomes of saving, and compares what
 * the user is told. Messages are caught by a mock instead of being shown. Each row also starts the
 * export twice at once, to show that the second start leaves no trace.
 */
import { expect, test, vi } from 'vitest';
import type { SaveResult } from '../../platform/dependencies.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { exportEventsSpreadsheet } from './export-workbook.ts';

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory uses this list.
 */
const said = vi.hoisted((): string[] => []);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));

/**
 * Begins with `PK`, the two bytes by which a workbook is recognised; the media type plays no part
 * in that.
 */
const workbook: TestAnswer = { text: 'PK…', type: 'application/zip' };

// The columns are the name, the service's answer, the result of saving, the final message and the
// number of saves. In the last two rows saving is not reached, so their `saved` has no effect.
test.each<[string, TestAnswer, SaveResult, string, number]>([
  ['a workbook', workbook, 'saved', '已保存到“下载/Tavlo”：tavlo-bookings-20260501.xlsx', 1],
  [
    'a phone that cannot save it',
    workbook,
    'denied',
    '这台手机的系统版本不支持直接保存，请在电脑浏览器打开 tavlo.test 下载 Excel。',
    1,
  ],
  ['a full phone', workbook, 'failed', '导出失败，请稍后重试。', 1],
  ['a web page in its place', { text: '<html>' }, 'saved', '导出失败，请稍后重试。', 0],
  ['a refusal', { status: 403, json: { ok: false, message: '先完善资料。' } }, 'saved', '先完善资料。', 0],
])('%s', async (_, answer, result, message, saves) => {
  said.length = 0;
  const { app, phone } = await testApp(() => answer);
  const saveFile = vi.fn(async () => result);
  Object.assign(phone.deps.systemServices, { saveFile });
  // The second tap of a double tap.
  await Promise.all([exportEventsSpreadsheet(app), exportEventsSpreadsheet(app)]);
  expect(said).toEqual(['正在导出…', message]);
  expect(saveFile).toHaveBeenCalledTimes(saves);
  expect(phone.requests).toHaveLength(1);
});
