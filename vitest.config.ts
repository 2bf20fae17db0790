import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findChromium } from './scripts/chromium.mjs'

/**
 * Long enough for a machine that is far too busy with other things; a test that holds never waits this long, and none
 * sets less by itself.
 */
const patience = { testTimeout: 300_000, hookTimeout: 300_000, expect: { poll: { timeout: 60_000 } } }

/** `*.test.ts` runs in Node, `*.page.test.ts` in a real browser, `e2e/` drives the built product. */
export default defineConfig({
  test: {
    // How long a browser may take to start is read from here alone.
    browser: { connectTimeout: patience.hookTimeout },
    projects: [
      {
        test: {
          name: 'unit',
          ...patience,
          environment: 'node',
          // They start in half the time of processes.
          pool: 'threads',
          include: ['{src,service,scripts}/**/*.test.ts'],
          exclude: ['**/*.page.test.ts'],
        },
      },
      {
        test: {
          name: 'page',
          ...patience,
          setupFiles: ['scripts/patience.ts', 'scripts/new-device.ts'],
          env: { DEAL_SEEDS: process.env.DEAL_SEEDS ?? '' },
          include: ['src/**/*.page.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() ?? '' } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'e2e',
          ...patience,
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          // Each file has a service and a browser of its own, which keep two cores busy.
          maxWorkers: '50%',
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
