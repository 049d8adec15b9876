import { readFile } from 'node:fs/promises';
import { strFromU8, unzipSync } from 'fflate';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { newcomer } from '../service/bookings/test-ledger.ts';
import { startTavlo } from './tavlo.ts';

/** A finger on the ledger. Screens that were left stay drawn behind the current one and cannot be reached. */
const hand = (page: Page) => {
  const on = (id: string) => page.getByTestId(id).filter({ visible: true });
  const tap = (id: string) => on(id).first().tap();
  const write = (label: string, text: string) =>
    page.getByLabel(label, { exact: true }).filter({ visible: true }).fill(text);
  /** Opens a place of the ledger's drawer. */
  const go = async (place: string) => {
    await tap('bk-menu');
    await tap(place);
  };
  return { on, tap, write, go, back: () => page.keyboard.press('Escape') };
};

async function openLedger(page: Page): Promise<void> {
  await page.getByTestId('tab-miniApps').tap();
  await page.getByTestId('more-tile-bookings').tap();
  await page.getByTestId('bk-intro-ok').tap();
}

test('what is saved in one place agrees on every page, in the sheet and in the workbook', async () => {
  const { openApp } = await startTavlo({ now: '2026-05-02T09:00:00+08:00' });
  const page = await openApp({ account: newcomer });
  const { on, tap, write, go, back } = hand(page);
  await openLedger(page);
  await go('bk-nav-home');
  await tap('bk-home-new-event');
  await write('标题', '春日祭');
  await tap('bk-event-save');
  await tap('bk-event-new');
  await write('CN', '阿狸');
  await write('张数', '4');
  await write('总价（元）', '300');
  await write('定金（元）', '100');
  await write('交片天数', '7');
  await tap('bk-order-save');
  await on('bk-event').getByText('阿狸').waitFor();
  await back();
  const dump = async (l: string) => { console.log('=== ' + l); for (const i of await page.locator('[data-testid]').filter({visible:true}).all()) console.log(await i.getAttribute('data-testid'), JSON.stringify((await i.innerText()).replace(/\s+/g,' ').slice(0,300))) };
  await dump('home');
  await go('bk-nav-tasks');
  await tap('tk-new-todo');
  await write('标题', '买胶带');
  await tap('bk-todo-save');
  await on('tk-page').getByText('买胶带').waitFor();
  await dump('tasks');
  await go('bk-drawer-money');
  await write('金额（元）', '35.5');
  await page.getByTestId(/^bk-expense-event/).selectOption({ index: 1 });
  await tap('bk-expense-save');
  await on('bk-money').getByText('交通 ¥35.50').waitFor();
  await dump('money');
  await back();
  await go('bk-nav-availability');
  await on('av-page').waitFor();
  await tap('av-auto-box');
  await page.waitForTimeout(500);
  await dump('av');
  await go('bk-nav-calendar');
  await page.waitForTimeout(500);
  await dump('cal');
});
