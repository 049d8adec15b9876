import { readFileSync } from 'node:fs';

/**
 * The tasks of the page's process during an action, with the processor time that each took: unlike elapsed
 * time, it hardly depends on what else this machine does. Commands of this measurement are left out.
 */
async function traceTasks(page, action) {
  const browser = page.context().browser();
  await browser.startTracing(page, { categories: ['toplevel', 'mojom'] });
  await action();
  const { traceEvents: events } = JSON.parse((await browser.stopTracing()).toString());
  const threadOf = ({ pid, tid }) => `${pid}/${tid}`;
  const pages = events.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
  // The measurement's own commands, such as `evaluate`, run as tasks of the page too.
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

/** The visible elements with this test id: pages below the front one stay in the document. */
export const seenOn = (page, testId) => page.getByTestId(testId).filter({ visible: true });

/** The longest task of the page's main thread, in milliseconds on a processor four times as slow. */
export async function longestStep(page, action) {
  const tasks = await traceTasks(page, action);
  return Math.max(...tasks.filter(({ isOnPage }) => isOnPage).map(({ ms }) => ms)) * slowPhone;
}

/**
 * The processor time of the page and its workers until an action ends, in milliseconds on a processor four
 * times as slow. Frames that are drawn meanwhile don't count.
 */
export async function processorTime(page, action) {
  const tasks = (await traceTasks(page, action)).filter(({ isFrame }) => !isFrame);
  return tasks.reduce((sum, { ms }) => sum + ms, 0) * slowPhone;
}

/**
 * Follows the memory of all processes of the browser, or of those of one kind, in megabytes, ten times a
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
  /**
   * The memory in use now, without garbage and decoded pictures, which a phone frees when memory runs short.
   */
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

/** The memory of one process in kilobytes. Of memory that several processes share it counts its part. */
function sizeOf(process) {
  try {
    return Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${process}/smaps_rollup`, 'utf8'))?.[1] ?? 0);
  } catch {
    return 0;
  }
}

/** Scrolls down the list that holds `content`, until nothing new loads. */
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

/** From now on `window.longestStep` holds the duration of the page's longest task. */
export const followSteps = (page) =>
  page.evaluate(() => {
    window.longestStep = 0;
    const observer = new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries())
        window.longestStep = Math.max(window.longestStep, duration);
    });
    observer.observe({ type: 'longtask' });
  });
