/*
 * Enters shoots, tasks and expenses in the ledger and checks that the figures agree across its
 * pages and the exported workbook, also when the network fails or two phones change one order.
 * hand wraps a page in short verbs, and openNewEvent uses it to lead a new account to its first
 * event. The expected figures follow from the fixed day and the typed amounts, so changing one
 * input touches many expectations. readSheet, keptKeys and holdRequest reach what the screen does
 * not show: the downloaded file, the phone's storage and a request on its way.
 */
import { readFile } from 'node:fs/promises';
import { strFromU8, unzipSync } from 'fflate';
import type { Download, Page, Route } from 'playwright';
import { expect, test } from 'vitest';
import { newcomer } from '../service/bookings/test-ledger.ts';
import { seen, startTavlo } from './tavlo.ts';

/** Finds and taps the controls of the ledger. */
function hand(page: Page) {
  const on = (id: string) => seen(page, id).first();
  const tap = (id: string) => on(id).tap();
  // Without `exact`, a label that merely contains the text would match too. Hidden fields are left
  // out because fill refuses to choose between several matches.
  const input = (label: string) => page.getByLabel(label, { exact: true }).filter({ visible: true });
  return {
    on,
    tap,
    input,
    write: (label: string, text: string) => input(label).fill(text),
    // Folds all white space into single spaces, so a number and its label on separate lines read
    // '4 张数'. It looks for a part of the text: '1 单数' would also be found in '11 单数'.
    reads: (id: string, text: string) =>
      expect.poll(async () => (await on(id).innerText()).replace(/\s+/g, ' ')).toContain(text),
    /** To a place of the ledger's drawer. */
    go: async (place: string) => {
      await tap('bk-menu');
      await tap(place);
    },
    back: () => page.keyboard.press('Escape'),
  };
}

/** A ledger that holds nothing but this event, which is shown. */
async function openNewEvent(title: string) {
  // No date is typed for the event, so it falls on this day. '5.2 周六' and the due dates in the
  // tests rest on it.
  const { openApp, faults } = await startTavlo({ now: '2026-05-02T09:00:00+08:00' });
  const page = await openApp({ account: newcomer });
  const fingers = hand(page);
  const { tap, write, go } = fingers;
  await tap('tab-miniApps');
  await tap('more-tile-bookings');
  await tap('bk-intro-ok');
  await go('bk-nav-home');
  await tap('bk-home-new-event');
  await write('标题', title);
  await tap('bk-event-save');
  return { page, faults, openApp, ...fingers };
}

/** The texts and numbers of a sheet's rows. */
async function readSheet(download: Download, sheet: number): Promise<string[][]> {
  // An xlsx file is a zip of XML files, whose sheets are numbered from 1.
  const files = unzipSync(await readFile(await download.path()));
  const xml = strFromU8(files[`xl/worksheets/sheet${sheet}.xml`]!);
  // Reads by pattern and not with an XML parser, so it fits only rows written as a bare <row>. A
  // cell <c r="A1"><v>4</v></c> gives '4', and one that closes itself gives '', which keeps the
  // columns in step.
  return [...xml.matchAll(/<row>(.*?)<\/row>/g)].map(([, row]) =>
    [...row!.matchAll(/<c[^>]*?(?:\/>|>(.*?)<\/c>)/g)].map(([, cell]) => cell?.replace(/<[^>]+>/g, '') ?? ''),
  );
}

/** Under what keys the phone keeps something; runs in the page. */
function keptKeys(): Promise<IDBValidKey[]> {
  return new Promise((resolve) => {
    // Opened without a version, the database keeps the one it has.
    const opening = indexedDB.open('tavlo-secure');
    opening.onsuccess = () => {
      const keys = opening.result.transaction('values').objectStore('values').getAllKeys();
      keys.onsuccess = () => resolve(keys.result);
    };
  });
}

test('a new shoot goes from the calendar straight to its form and back; without a date it is found again', async () => {
  const { openApp } = await startTavlo({ now: '2026-05-02T09:00:00+08:00' });
  const { on, tap, write, input, back } = hand(await openApp({ account: newcomer }));
  await tap('tab-miniApps');
  await tap('more-tile-bookings');
  await tap('bk-intro-ok');
  const begin = async () => {
    await tap('bk-fab');
    await tap('bk-fab-shoot');
    await on('bk-order-save').waitFor();
  };
  await begin();
  // Back must lead to the calendar itself, and not to the menu between it and the form.
  await back();
  await on('cal-view-month').waitFor();
  await begin();
  await tap('bk-order-date-clear');
  await write('CN', '阿柚');
  await tap('bk-order-save');
  // With its date cleared the order belongs to no day of the calendar, so it is opened through
  // what follows the save.
  await tap('bk-order-open');
  await expect.poll(() => input('CN').inputValue()).toBe('阿柚');
});

test('what is saved in one place agrees on every page, in the sheet and in the workbook', async () => {
  const { page, on, tap, write, reads, go, back } = await openNewEvent('春日祭');
  await tap('bk-event-new');
  await write('CN', '阿狸');
  await write('张数', '4');
  await write('总价（元）', '300');
  await write('定金（元）', '100');
  await write('交片天数', '7');
  await tap('bk-order-save');
  await reads('bk-event', '1 单数 4 张数 0 已拍');

  // The pages behind an order show its change, also when it is left before the save was answered.
  await page.getByText('阿狸').filter({ visible: true }).tap();
  // Status 2 counts as taken but not yet delivered, as the line read below shows.
  await tap('bk-status-2');
  await tap('bk-received-deposit');
  await tap('bk-order-save');
  // This does not wait for the save to be answered; the page behind has to catch up by itself.
  await back();
  await reads('bk-event', '1 单数 4 张数 1 已拍 0 已交付');
  // Back first ends the selection, and only then leaves the page.
  await tap('bk-batch');
  await back();
  await tap('bk-export');
  await tap('bk-sheet-mode-cn');
  await tap('bk-sheet-text');
  await reads('bk-sheet-textarea', '春日祭 · 5.2 周六 时间待定 阿狸');
  await back();
  await back();
  await reads('bk-home', '春日祭 5.2 周六 1 单 · 4 张 已拍 1 / 已交付 0');

  await go('bk-nav-tasks');
  await tap('bk-fab');
  await tap('bk-fab-todo');
  await write('标题', '买胶带');
  await tap('bk-todo-save');
  // The shoot on 5.2 with 7 days for delivery is due on 5.9, and 300 less the deposit of 100
  // leaves 200 to pay.
  for (const task of ['买胶带 待办 截止 5.2', '修图 交片截止 5.9', '尾款 ¥200']) await reads('tk-page', task);

  await go('bk-drawer-money');
  await page.getByLabel('漫展 / 月份').selectOption({ label: '春日祭（5.2 周六）' });
  await write('金额（元）', '35.5');
  await tap('bk-expense-save');
  // The last figure is what was received less what was spent, 100 - 35.50 = 64.50; the 200 still
  // owed do not count towards it.
  const sums = '¥300 收入 ¥100 已收 ¥200 待收 ¥35.50 支出 ¥64.50 结余';
  await reads('bk-money', sums);
  // With one event in one month, each scope must give the same sums; only the heading before them
  // differs.
  await tap('bk-scope-event');
  await reads('bk-money', `春日祭 5.2 周六 ${sums}`);
  await tap('bk-scope-month');
  await reads('bk-money', `2026 年 5 月 1 单 · 1 笔支出 ${sums}`);
  // The wait for the download starts together with the tap, so the event cannot pass unheard.
  const [workbook] = await Promise.all([page.waitForEvent('download'), tap('bk-money-xlsx')]);
  // Spreadsheets count days: 46144 is 2 May 2026.
  const order = [
    '春日祭',
    '46144',
    '阿狸',
    '单人',
    '4',
    '收费',
    '已拍摄',
    '300',
    '100',
    '是',
    '200',
    '否',
    '7',
  ];
  // Index 1 is the second row. The filter drops empty cells, while a cell that holds '0' would
  // stay, being a string that is not empty.
  expect((await readSheet(workbook, 2))[1]!.filter(Boolean)).toEqual(order);
  // The workbook holds plain numbers, hence '35.5' here and '¥35.50' on the page.
  expect((await readSheet(workbook, 4))[1]).toEqual(['2026-05', '1', '300', '100', '200', '35.5', '64.5']);
  await back();

  await go('bk-nav-availability');
  await tap('av-auto-box');
  await tap('av-day-2026-05-03');
  await back();
  await on('av-day-2026-05-02')
    .and(page.getByRole('button', { name: '5月 2 日，少量，自动填 1 单' }))
    .waitFor();
  await go('bk-nav-calendar');
  await reads('cal-day-2026-05-02', '春日祭 · 1 单 买胶带');
  await reads('cal-day-2026-05-09', '交片截止 1');
});

/** Keeps the next request to the address on its way until the returned release is called. */
async function holdRequest(page: Page, address: string): Promise<() => void> {
  let release = () => {};
  // The function given to a Promise runs at once, so `release` is already the real one when it is
  // returned.
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  const pass = async (route: Route) => {
    await released;
    await route.continue();
  };
  // Only one request is held. A second one to the same address would go straight through and be
  // counted.
  await page.route(address, pass, { times: 1 });
  return release;
}

test('a hurried hand on a bad network enters nothing twice and loses no word', async () => {
  const { page, faults, on, tap, input, write, reads, go, back } = await openNewEvent('春日祭');
  const added: string[] = [];
  page.on('request', (request) => {
    // Keeps the last part of the path: '/api/bookings/orders' is noted as 'orders'.
    if (request.method() === 'POST') added.push(new URL(request.url()).pathname.split('/').at(-1)!);
  });

  // Two taps before there is an answer.
  await tap('bk-event-new');
  await write('CN', '阿狸');
  await write('总价（元）', '300');
  const sendOrder = await holdRequest(page, '**/api/bookings/orders');
  // A trial makes all the checks of a tap without tapping. The button is then in view and still,
  // so the box measured next holds for both touches.
  await on('bk-order-save').tap({ trial: true });
  const { x, y } = (await on('bk-order-save').boundingBox())!;
  // Touches by position do not wait for the button to be ready again, as a locator's tap would, so
  // the second can land while the first save is still held.
  await page.touchscreen.tap(x + 9, y + 9);
  await page.touchscreen.tap(x + 9, y + 9);
  sendOrder();
  await reads('bk-event', '1 单数');
  expect(added.filter((what) => what === 'orders')).toHaveLength(1);

  // The service takes the order, but its answer is lost.
  await tap('bk-event-new');
  await write('CN', '小满');
  await write('总价（元）', '200');
  faults.push({ path: '/api/bookings/orders', method: 'POST', kind: 'unanswered', times: 1 });
  await tap('bk-order-save');
  await page.getByText('网络连接失败').waitFor();
  await write('定金（元）', '50');
  await tap('bk-order-save');
  // The order was sent twice, with a deposit added in between, and must count once: 1 + 1 = 2,
  // where a double entry would make 3.
  await reads('bk-event', '2 单数');

  // The app is closed in the middle of a word.
  await tap('bk-event-new');
  await write('备注', '带反光');
  const isKept = async () => (await page.evaluate(keptKeys)).join().includes('mini_draft_booking_new-1');
  // The draft is stored some time after the typing. Reloading before its key is there could lose
  // the word.
  await expect.poll(isKept).toBe(true);
  await page.reload();
  await page.getByTestId('tab-miniApps').tap();
  await page.getByTestId('more-tile-bookings').tap();
  await go('bk-nav-home');
  await page.getByText('春日祭').filter({ visible: true }).tap();
  await tap('bk-event-new');
  await tap('draft-restore');
  expect(await input('备注').inputValue()).toBe('带反光');
  await back();

  // A second change right after the reply to the first one; the order is closed before the second reply.
  await page.getByText('小满').filter({ visible: true }).tap();
  await tap('bk-received-deposit');
  await tap('bk-order-save');
  await reads('snack-message', '已保存');
  await tap('bk-received-balance');
  await tap('bk-order-save');
  await back();
  await back();
  await go('bk-drawer-money');
  // 300 + 200 = 500 in all. The deposit of 50 and the balance of 150 for the second order make 200
  // received, so both quick changes have arrived; the 300 of the first order are still owed.
  await reads('bk-money', '¥500 收入 ¥200 已收 ¥300 待收');
});

test('a client entered without a network is in the list in the end, and so is the next one', async () => {
  const { page, tap, write, reads, on, back } = await openNewEvent('春日祭');
  await tap('bk-event-new');
  await write('CN', '阿狸');
  // The network goes only after the form is open, so it is the save that fails.
  await page.context().setOffline(true);
  await tap('bk-order-save');
  await page.getByText('网络连接失败').waitFor();
  await back();
  await page.context().setOffline(false);

  await tap('bk-event-new');
  await reads('draft-bar', '有未保存的修改：阿狸');
  // The draft is left alone and another client is typed into the same form. Saving this one must
  // neither use up the draft nor mix with it.
  await write('CN', '小满');
  await tap('bk-order-save');
  // Only the second client counts so far; the first is still a draft and makes it 2 once it is
  // restored and saved.
  await reads('bk-event', '1 单数');

  await tap('bk-event-new');
  await tap('draft-restore');
  await on('draft-bar').waitFor({ state: 'detached' });
  await tap('bk-order-save');
  await reads('bk-event', '2 单数');
  for (const client of ['阿狸', '小满']) await reads('bk-event', client);
});

test('an order whose price one phone changes and whose deposit the other one is owed in full', async () => {
  const { openApp, tap, write, input, on, page } = await openNewEvent('春日祭');
  await tap('bk-event-new');
  await write('CN', '阿狸');
  await write('总价（元）', '300');
  await write('定金（元）', '100');
  await tap('bk-order-save');
  await page.getByText('阿狸').filter({ visible: true }).tap();
  await on('bk-order-delete').waitFor();

  // The same account on a second page. The first page keeps its form open with the old price of
  // 300.
  const other = hand(await openApp({ account: newcomer }));
  await other.tap('tab-miniApps');
  await other.tap('more-tile-bookings');
  await other.go('bk-nav-home');
  await other.tap('bk-event-1');
  await other.tap('bk-row-2');
  await other.write('总价（元）', '400');
  await other.tap('bk-order-save');
  await other.reads('snack-message', '已保存');

  await write('定金（元）', '150');
  await tap('bk-order-save');
  // Only the deposit was changed here, so the other phone's price must stand: 400 - 150 = 250. Had
  // this form sent its old price along, it would read 150.
  await expect.poll(() => input('尾款（元）').inputValue()).toBe('250');
  await other.back();
  await other.back();
  await other.go('bk-drawer-money');
  // Neither part has been marked as received, so all 400 are still to come.
  await other.reads('bk-money', '¥400 收入 ¥0 已收 ¥400 待收');
});

test("the phone's own calendar can subscribe to the address that is copied", async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  const { tap, on } = hand(page);
  await tap('tab-miniApps');
  await tap('more-tile-bookings');
  await tap('bk-intro-ok');
  await tap('bk-menu');
  await tap('cal-feed-create');
  // The request comes from Node and carries no session of the page, so the address alone has to
  // suffice, as it must for a calendar. 'BEGIN:VEVENT' asks for at least one entry and not merely
  // an empty calendar.
  const reply = await fetch(await on('cal-feed-url').innerText());
  expect([reply.status, await reply.text()]).toEqual([200, expect.stringContaining('BEGIN:VEVENT')]);
});
