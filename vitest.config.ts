import { readdirSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig, type TestProjectConfiguration } from 'vitest/config';
import { findChromium } from './scripts/chromium.mjs';

const jsx = { jsx: { runtime: 'automatic', importSource: 'preact' } } as const;

/** Chromium on a busy build machine may miss a moment; a fault of ours fails every time. */
const retry = process.env.CI ? 2 : 0;

/** For a test that never ends. One that needs a few seconds takes a minute on a machine with much else to do. */
const patience = 180_000;

/** The longest that a test waits for one thing, in milliseconds, when somebody waits for the test. */
const wait = Number(process.env.TAVLO_TEST_WAIT) || undefined;
const expectPatiently = { poll: { timeout: wait ?? 30_000 } };

/** What drives a browser keeps about two cores busy. */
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
      // What only a worker asks for is found late, and loading it then begins the test anew.
      'qr/decode.js',
    ],
  },
  // Each has its own: they would overwrite each other's prepared packages.
  cacheDir: `node_modules/.vite/browser-${browser}`,
  test: {
    name: `browser ${browser + 1}`,
    retry,
    testTimeout: patience,
    expect: expectPatiently,
    include: viewTests.filter((_, index) => index % browsers === browser).map((file) => `src/${file}`),
    setupFiles: ['./src/ui/view-test-setup.ts'],
    browser: {
      enabled: true,
      fileParallelism: false,
      headless: true,
      screenshotFailures: false,
      provider: playwright({
        actionTimeout: wait,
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
          name: 'node',
          retry,
          environment: 'node',
          include: ['{src,host,service}/**/*.test.ts'],
          css: { include: [/\/service\//] },
          env: { TZ: 'Asia/Shanghai' },
          testTimeout: patience,
          expect: expectPatiently,
        },
      },
      ...Array.from({ length: browsers }, (_, index) => browserProject(index)),
      {
        test: {
          name: 'roads',
          retry,
          environment: 'node',
          include: ['tests/**/*.road.ts'],
          css: { include: [/\/service\//] },
          env: { TZ: 'Asia/Shanghai' },
          testTimeout: 300_000,
          expect: expectPatiently,
          hookTimeout: 90_000,
          // Files of one process share its browser.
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
