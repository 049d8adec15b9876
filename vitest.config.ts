import { readdirSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig, type TestProjectConfiguration } from 'vitest/config';
import { findChromium } from './scripts/chromium.mjs';

const jsx = { jsx: { runtime: 'automatic', importSource: 'preact' } } as const;

/** On a busy build machine Chromium may be too slow for a test. A fault of ours fails every time. */
const retry = process.env.CI ? 2 : 0;

/** Ends a test that hangs. On a busy machine, one that needs a few seconds may take a minute. */
const patience = 180_000;

/**
 * The longest that a test waits for one thing, in milliseconds. Set by a check of single folders, for which
 * somebody is waiting.
 */
const givenWait = Number(process.env.TAVLO_TEST_WAIT) || undefined;
const wait = givenWait ?? 30_000;

const patiently = {
  retry,
  hookTimeout: patience,
  expect: { poll: { timeout: wait } },
  provide: { wait },
  setupFiles: ['./tests/patience.ts'],
};

/** How many test files may drive a browser at once: each keeps about two cores busy. */
const atOnce = Math.max(1, Math.floor(availableParallelism() / 2));

/**
 * Fingers and scrolling need a page in the foreground: a browser runs one test file at a time, and the files
 * are dealt out to several browsers.
 */
const browsers = Math.min(3, atOnce);

const viewTests = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.view.test.tsx'))
  .sort();

const browserProject = (browser: number): TestProjectConfiguration => ({
  oxc: jsx,
  optimizeDeps: {
    include: [
      'preact',
      'preact/hooks',
      'preact/jsx-runtime',
      'preact/jsx-dev-runtime',
      '@preact/signals',
      // Only a worker imports this: Vite would find it late, and restart the test to load it.
      'qr/decode.js',
    ],
  },
  // Each browser has its own folder: they would overwrite each other's prepared packages.
  cacheDir: `node_modules/.vite/browser-${browser}`,
  test: {
    ...patiently,
    name: `browser ${browser + 1}`,
    testTimeout: patience,
    include: viewTests.filter((_, index) => index % browsers === browser).map((file) => `src/${file}`),
    setupFiles: [...patiently.setupFiles, './src/ui/view-test-setup.ts'],
    browser: {
      enabled: true,
      fileParallelism: false,
      headless: true,
      screenshotFailures: false,
      provider: playwright({
        actionTimeout: givenWait,
        launchOptions: { executablePath: findChromium() },
        contextOptions: { locale: 'zh-CN', timezoneId: 'Asia/Shanghai', hasTouch: true },
      }),
      instances: [{ browser: 'chromium', viewport: { width: 412, height: 860 } }],
    },
  },
});

export default defineConfig({
  test: {
    passWithNoTests: true,
    projects: [
      {
        oxc: jsx,
        test: {
          ...patiently,
          name: 'node',
          environment: 'node',
          include: ['{src,host,service}/**/*.test.ts'],
          css: { include: [/\/service\//] },
          env: { TZ: 'Asia/Shanghai' },
          testTimeout: patience,
        },
      },
      ...Array.from({ length: browsers }, (_, index) => browserProject(index)),
      {
        test: {
          ...patiently,
          name: 'roads',
          environment: 'node',
          include: ['tests/**/*.road.ts'],
          css: { include: [/\/service\//] },
          env: { TZ: 'Asia/Shanghai' },
          testTimeout: 300_000,
          // Test files in the same process share one browser.
          isolate: false,
          // After all others, and few at once: each drives a browser, a host and a service of its own.
          sequence: { groupOrder: 1 },
          maxWorkers: atOnce,
          globalSetup: ['./tests/build-once.ts'],
        },
      },
    ],
  },
});
