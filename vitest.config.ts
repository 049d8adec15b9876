import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './scripts/chromium.mjs';

const jsx = { jsx: { runtime: 'automatic', importSource: 'preact' } } as const;

/** Chromium on a busy build machine may miss a moment; a fault of ours fails every time. */
const retry = process.env.CI ? 2 : 0;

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
          testTimeout: 30_000,
        },
      },
      {
        oxc: jsx,
        optimizeDeps: {
          include: [
            'preact',
            'preact/hooks',
            'preact/jsx-runtime',
            'preact/jsx-dev-runtime',
            '@preact/signals',
          ],
        },
        test: {
          name: 'browser',
          retry,
          testTimeout: 30_000,
          include: ['src/**/*.view.test.tsx'],
          setupFiles: ['./src/ui/view-test-setup.ts'],
          browser: {
            enabled: true,
            // Fingers and scrolling need a page in the foreground.
            fileParallelism: false,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { executablePath: findChromium() },
              contextOptions: { locale: 'zh-CN', timezoneId: 'Asia/Shanghai', hasTouch: true },
            }),
            instances: [{ browser: 'chromium', viewport: { width: 412, height: 860 } }],
          },
        },
      },
      {
        test: {
          name: 'roads',
          retry,
          environment: 'node',
          include: ['tests/**/*.road.ts'],
          css: { include: [/\/service\//] },
          env: { TZ: 'Asia/Shanghai' },
          testTimeout: 90_000,
          hookTimeout: 90_000,
          globalSetup: ['./tests/build-once.ts'],
        },
      },
    ],
  },
});
