import { existsSync } from 'node:fs'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig, mergeConfig } from 'vitest/config'
import base from './vite.config.ts'

const chromium = [
  process.env.CHROMIUM,
  '/usr/bin/chromium',
  '/usr/bin/chromium-browser',
  '/usr/bin/google-chrome',
].find((path) => path && existsSync(path))

/** In milliseconds: a busy machine is no failure. */
const patience = 300_000

export default mergeConfig(
  base,
  defineConfig({
    test: {
      projects: [
        {
          extends: true,
          test: {
            name: 'node',
            environment: 'node',
            testTimeout: patience,
            hookTimeout: patience,
            expect: { poll: { timeout: 10_000 } },
            setupFiles: ['tools/testSetup.ts'],
            include: ['{src,server,tools}/**/*.test.{ts,tsx}'],
            exclude: ['**/*.browser.test.*'],
          },
        },
        {
          extends: true,
          test: {
            name: 'e2e',
            environment: 'node',
            testTimeout: patience,
            hookTimeout: patience,
            expect: { poll: { timeout: 20_000 } },
            globalSetup: 'e2e/buildApp.ts',
            include: ['e2e/**/*.test.ts'],
          },
        },
        {
          extends: true,
          test: {
            name: 'browser',
            include: ['src/**/*.browser.test.{ts,tsx}'],
            expect: { poll: { timeout: 10_000 } },
            testTimeout: patience,
            hookTimeout: patience,
            browser: {
              enabled: true,
              headless: true,
              screenshotFailures: false,
              provider: playwright({
                actionTimeout: 15_000,
                launchOptions: {
                  executablePath: chromium,
                  args: [
                    '--use-fake-device-for-media-stream',
                    '--use-fake-ui-for-media-stream',
                    '--autoplay-policy=no-user-gesture-required',
                  ],
                },
              }),
              instances: [{ browser: 'chromium' }],
              viewport: { width: 390, height: 844 },
            },
          },
        },
      ],
    },
  }),
)
