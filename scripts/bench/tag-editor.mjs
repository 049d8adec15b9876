import { timeOfTap, touch } from './calendar.mjs';
import { median } from './first-screen.mjs';

const manyTags = 3000;

/** A work's tags in a catalogue where one parent has 3,000 of them. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 4, followsRequests: true });
  const parentId = await growCatalogue(page);
  await page.goto(`${page.url()}?link=https://www.tavlo.test/artwork/202609180028`);
  await page.getByTestId('detail-expand').click();
  await page.getByTestId('admin-edit').click();
  const parent = page.getByTestId(`edit-tag-${await parentId()}`);
  await parent.waitFor();
  const session = await page.context().newCDPSession(page);
  const tap = async (control) => {
    await page.waitForTimeout(1000);
    const time = page.evaluate(timeOfTap);
    await touch(session, await control.boundingBox());
    return time;
  };
  const times = { open: [], choose: [] };
  for (let run = 0; run < 7; run++) {
    times.open.push(await tap(parent));
    times.choose.push(await tap(page.getByTestId('edit-tag-100007')));
    await tap(parent);
  }
  report('a parent with 3,000 tags: a tap opens it', median(times.open), 'ms', 100);
  report('a parent with 3,000 tags: a tap on one of them', median(times.choose), 'ms');
  await page.context().close();
}

/**
 * Adds 3,000 tags below one parent to the catalogue that the app loads. Gives a function for the parent's id,
 * which waits for that.
 */
async function growCatalogue(page) {
  let tell;
  const parentId = new Promise((resolve) => {
    tell = resolve;
  });
  await page.route(/\/api\/catalog\/tags/, async (route) => {
    // Only browsers can resolve api.localhost: this request goes to localhost.
    const response = await route.fetch({ url: route.request().url().replace('//api.', '//') });
    const reply = await response.json();
    const { tags } = reply;
    const parent = tags.find(({ name }) => name === '白蛇传').tag_id;
    for (let index = 0; index < manyTags; index++) {
      tags.push({ tag_id: 100_000 + index, parent_tag_id: parent, name: `角色 ${index}`, sort_order: index });
    }
    const origin = new URL(page.url()).origin;
    const headers = { ...response.headers(), 'access-control-allow-origin': origin };
    await route.fulfill({ response, json: reply, headers });
    tell(parent);
  });
  return () => parentId;
}
