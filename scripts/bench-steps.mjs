import { readFileSync } from 'node:fs';

/**
 * The tasks of the page's process during an action, with their processor time: how busy the machine is plays a small
 * part, and waiting for it none. Without the commands of this measurement.
 */
async function traceTasks(page, action) {
  const browser = page.context().browser();
  await browser.startTracing(page, { categories: ['toplevel', 'mojom'] });
  await action();
  const { traceEvents: events } = JSON.parse((await browser.stopTracing()).toString());
  const threadOf = ({ pid, tid }) => `${pid}/${tid}`;
  const pages = events.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
  // They reach the page in tasks of their own.
  const commands = events.filter((event) => JSON.stringify(event.args).includes('blink.mojom.DevTools'));
  const isCommand = (task) =>
    commands.some(
      (one) => threadOf(one) === threadOf(task) && one.ts >= task.ts && one.ts <= task.ts + task.dur,
    );
  return events
    .filter(
      ({ name, pid, tdur }) => /RunTask$/.test(name) && tdur > 0 && pages.some((one) => one.pid === pid),
    )
    .filter((task) => !isCommand(task))
    .map((task) => ({
      ms: task.tdur / 1000,
      isOnPage: pages.some((one) => threadOf(one) === threadOf(task)),
      isFrame: task.args.src_func === 'ScheduledActionSendBeginMainFrame',
    }));
}

const slowPhone = 4;

/** What is seen of that name: the pages below the front one stay in the document. */
export const seenOn = (page, testId) => page.getByTestId(testId).filter({ visible: true });

/** The longest that the page's own thread is kept by one task, in milliseconds of a processor four times as slow. */
export async function longestStep(page, action) {
  const tasks = await traceTasks(page, action);
  return Math.max(...tasks.filter(({ isOnPage }) => isOnPage).map(({ ms }) => ms)) * slowPhone;
}

/**
 * What the page and its workers have to do until an action has ended, in milliseconds of such a processor; without
 * the frames that show how it waits.
 */
export async function processorTime(page, action) {
  const tasks = (await traceTasks(page, action)).filter(({ isFrame }) => !isFrame);
  return tasks.reduce((sum, { ms }) => sum + ms, 0) * slowPhone;
}

/**
 * What all processes of the browser hold together, or those of one kind, in megabytes, looked at ten times a
 * second.
 */
export async function watchMemory(page, kind) {
  const session = await page.context().browser().newBrowserCDPSession();
  const look = async () => {
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    const own = processInfo.filter(({ type }) => !kind || type === kind);
    return own.reduce((sum, { id }) => sum + sizeOf(id), 0) / 1024;
  };
  let now = await look();
  let most = now;
  const timer = setInterval(async () => {
    now = await look().catch(() => now);
    most = Math.max(most, now);
  }, 100);
  /** Without the drawn pictures that a phone takes back when others need the room. */
  const held = async () => {
    const own = await page.context().newCDPSession(page);
    await own.send('HeapProfiler.collectGarbage');
    await own.send('Memory.simulatePressureNotification', { level: 'critical' });
    await page.waitForTimeout(2000);
    most = 0;
    return now;
  };
  return { held, most: () => most, stop: () => clearInterval(timer) };
}

/** Of one process, in kilobytes; its share of what several use counts. */
function sizeOf(process) {
  try {
    return Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${process}/smaps_rollup`, 'utf8'))?.[1] ?? 0);
  } catch {
    return 0;
  }
}

/** Down the list that holds this, until it brings nothing new. */
export async function scrollToEnd(page, content) {
  const session = await page.context().newCDPSession(page);
  const stroke = { x: 200, y: 600, yDistance: -6000, speed: 5000, gestureSourceType: 'mouse' };
  const reached = () => content.first().evaluate((element) => -element.getBoundingClientRect().top);
  let end = await reached();
  for (let idle = 0; idle < 5; ) {
    await session.send('Input.synthesizeScrollGesture', stroke);
    const now = await reached();
    idle = now > end ? 0 : idle + 1;
    end = now;
  }
}

/** From now on the page keeps the time of its longest step in `longestStep`. */
export const followSteps = (page) =>
  page.evaluate(() => {
    window.longestStep = 0;
    const observer = new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries())
        window.longestStep = Math.max(window.longestStep, duration);
    });
    observer.observe({ type: 'longtask' });
  });
