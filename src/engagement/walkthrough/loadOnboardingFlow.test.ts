/*
 * Checks which copy of a walkthrough loadOnboardingFlow ends up with when shipped and published
 * files differ. Before each case an app is set up with two sets of files, the shipped ones under
 * assets/rfw/ and the published ones under remote_ui/, and the key and kind of the result are
 * compared.
 */
import { beforeEach, expect, it } from 'vitest'
import { loadOnboardingFlow } from '@/engagement/walkthrough/loadOnboardingFlow'
import { appWithFiles } from '@/remote_ui/testing'

const flow = (key: string, manifest: object) => ({
  [`${key}.json`]: JSON.stringify({ screens: [key], ...manifest }),
  [`${key}.rfwtxt`]: `import core.widgets\nwidget root = Text(text: "${key}")`,
})
const below = (folder: string, files: Record<string, string>) =>
  Object.fromEntries(Object.entries(files).map(([name, text]) => [folder + name, text]))

/**
 * Only wt_avatar sets bundle here, so it is shown bundled although a published copy exists.
 */
const ships = { ...flow('wt_avatar', { bundle: true }), ...flow('wt_editor', {}), ...flow('wt_beauty', {}) }

beforeEach(() => {
  appWithFiles(below('assets/rfw/', ships), {
    ...below('remote_ui/wt_avatar/', flow('wt_avatar', {})),
    ...below('remote_ui/wt_editor/', flow('wt_editor', {})),
    ...below('remote_ui/campaign/', flow('campaign', {})),
  })
})

it.each([
  ['a bundled flow that need not wait', 'wt_avatar', ['wt_avatar', 'bundled']],
  ['the published copy of another one', 'wt_editor', ['wt_editor', 'remote']],
  ['its own copy where none is published', 'wt_beauty', ['wt_beauty', 'bundled']],
  ['a flow that only the content host has', 'campaign', ['campaign', 'remote']],
  ['the last resort for an unknown flow', 'nothing', ['wt_beauty', 'bundled']],
])('shows %s', async (_, key, expected) => {
  const loaded = await loadOnboardingFlow(key)
  expect([loaded?.flow.key, loaded?.kind]).toEqual(expected)
})

it('has nothing to show when even the last resort is missing', async () => {
  // Both wt_organic and then wt_beauty fail to load, which ends in null.
  appWithFiles({})
  expect(await loadOnboardingFlow('wt_organic')).toBeNull()
})
