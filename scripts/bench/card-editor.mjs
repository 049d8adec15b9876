import { longestStep } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';

/** The owner of the longest sample card: 50 blocks. */
const owner = { account: '13800138010', name: 'jiuyue09' };

/** How long the editor of the longest card takes to be seen once its data are there, and what typing costs. */
export async function measure({ openSignedIn, report }) {
  const slow = await openSignedIn({ slowdown: 4, account: owner.account });
  await openOwnCard(slow);
  const waits = [];
  for (let visit = 0; visit < 5; visit++) {
    await slow.waitForTimeout(2000);
    const wait = slow.evaluate(timeFromData);
    await slow.getByTestId('card-edit').tap();
    waits.push(await wait);
    await slow.getByTestId('card-editor').getByTestId('feature-back').tap();
    await slow.getByTestId('card-editor').waitFor({ state: 'detached' });
  }
  report('editor of 50 blocks: from its data to the screen', median(waits), 'ms', 500);
  await slow.context().close();

  const page = await openSignedIn({ slowdown: 1, account: owner.account });
  await openOwnCard(page);
  await page.getByTestId('card-edit').tap();
  await page.getByTestId('editor-add').waitFor();
  await page.waitForTimeout(3000);
  await page.getByTestId('edit-header').tap();
  await page.getByTestId('field-bio').focus();
  await page.waitForTimeout(1000);
  const steps = { typing: [], reload: [] };
  for (let run = 0; run < 7; run++) {
    // Without a pause that is long enough for the editor to save.
    steps.typing.push(await longestStep(page, () => page.keyboard.type('夜色里的人像', { delay: 100 })));
    steps.reload.push(await longestStep(page, () => page.waitForTimeout(2500)));
  }
  report('editor of 50 blocks: longest step for a letter', median(steps.typing), 'ms', 50);
  report('editor of 50 blocks: longest step of the reload after a save', median(steps.reload), 'ms', 50);
  await page.context().close();
}

async function openOwnCard(page) {
  await page.goto(`${page.url()}?link=https://www.tavlo.test/u/${owner.name}`);
  await page.getByTestId('card-edit').waitFor();
}

/**
 * Milliseconds from the reply with the card, the last that the editor waits for, until its blocks have been
 * painted.
 */
function timeFromData() {
  const begin = performance.now();
  return new Promise((done) => {
    const look = () => {
      if (!document.querySelector('[data-testid="editor-surface"] [data-block]')) {
        requestAnimationFrame(look);
        return;
      }
      requestAnimationFrame(() =>
        setTimeout(() => {
          const data = performance
            .getEntriesByType('resource')
            .findLast(({ name, startTime }) => startTime > begin && name.endsWith('/card'));
          done(performance.now() - data.responseEnd);
        }),
      );
    };
    look();
  });
}
