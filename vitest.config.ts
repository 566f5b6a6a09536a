/*
 * Adds three test projects to the Vite configuration: tests that run in Node, end-to-end tests
 * against an app built beforehand, and tests inside a headless Chromium. The globs in `drawing`
 * are used twice: the general browser instance excludes them, and each group gets an instance of
 * its own that includes them. A glob added there therefore moves its files without running them
 * twice. The sequencer decides which files begin first.
 */
import { existsSync } from 'node:fs'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig, mergeConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'
import base from './vite.config.ts'

/**
 * The first path that exists wins, so a `CHROMIUM` that points nowhere is passed over silently. If
 * none exists this stays undefined, and Playwright looks for the browser it installed itself.
 */
const chromium = [
  process.env.CHROMIUM,
  '/usr/bin/chromium',
  '/usr/bin/chromium-browser',
  '/usr/bin/google-chrome',
].find((path) => path && existsSync(path))

/** A busy machine is no failure. */
const patience = {
  testTimeout: 600_000,
  hookTimeout: 600_000,
  expect: { poll: { timeout: 180_000 } },
}

/** What computes most begins first, or everything else would be done and wait for it. */
const longest = [/\/e2e\//, /\/server\/generator\/\w+\.test/, /\/server\/generator\//, /\/src\/engine\//]

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const rank = ({ moduleId }: TestSpecification) => {
      // The first match counts, so narrow patterns have to stand before wide ones:
      // `server/generator/a.test.ts` gets 1, although the third pattern fits it too, and
      // `server/generator/words/a.test.ts` gets 2. Files that match nothing get 4 and come last.
      const at = longest.findIndex((path) => path.test(moduleId))
      return at < 0 ? longest.length : at
    }
    // Sorting is stable, so files of equal rank keep the order the base class gave them.
    return (await super.sort(files)).sort((one, other) => rank(one) - rank(other))
  }
}

/** A browser draws for all its pages in one thread. What draws much has browsers of its own, one file after the other. */
const drawing = {
  films: ['src/engine/film/*.browser.test.ts', 'src/engine/media/**/*.browser.test.ts'],
  motion: ['src/engine/film/*/*.browser.test.ts'],
  looks: ['src/engine/looks/*.browser.test.ts'],
  cameras: ['src/engine/looks/*/*.browser.test.ts'],
  vision: ['src/engine/vision/**/*.browser.test.ts'],
}

export default mergeConfig(
  base,
  defineConfig({
    test: {
      sequence: { sequencer: LongestFirst },
      projects: [
        {
          extends: true,
          test: {
            ...patience,
            name: 'node',
            environment: 'node',
            setupFiles: ['tools/testSetup.ts'],
            include: ['{src,server,tools}/**/*.test.{ts,tsx}'],
            exclude: ['**/*.browser.test.*'],
          },
        },
        {
          extends: true,
          test: {
            ...patience,
            name: 'e2e',
            environment: 'node',
            globalSetup: 'e2e/buildApp.ts',
            include: ['e2e/**/*.test.ts'],
          },
        },
        {
          extends: true,
          test: {
            ...patience,
            name: 'browser',
            setupFiles: ['tools/testSetup.ts'],
            include: ['src/**/*.browser.test.{ts,tsx}'],
            browser: {
              enabled: true,
              headless: true,
              screenshotFailures: false,
              provider: playwright({
                actionTimeout: 180_000,
                launchOptions: {
                  executablePath: chromium,
                  args: [
                    '--use-fake-device-for-media-stream',
                    '--use-fake-ui-for-media-stream',
                    '--autoplay-policy=no-user-gesture-required',
                  ],
                },
              }),
              instances: [
                { browser: 'chromium', exclude: Object.values(drawing).flat() },
                ...Object.entries(drawing).map(([name, include]) => ({
                  browser: 'chromium' as const,
                  name: `browser (${name})`,
                  include,
                  fileParallelism: false,
                })),
              ],
              viewport: { width: 390, height: 844 },
            },
          },
        },
      ],
    },
  }),
)
