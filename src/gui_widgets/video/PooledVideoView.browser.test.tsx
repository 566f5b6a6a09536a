/*
 * Renders clips in a scrolling box on a fake platform and reads from the pool which of them asked
 * for a player.
 */
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { videoPlayerPool } from '@/gui_widgets/video/playerPool'
import { fakePlatform } from '@/platform/fake/fakePlatform'

it('opens no player for clips in a section that the browser leaves out', async () => {
  const platform = fakePlatform()
  platform.files.bundled = () => true
  platform.players.open = () => new Promise(() => {})
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  // A section left out still takes up 3000 px, so the second one starts far below the 400 px box.
  const section = (name: string) => (
    <section style={{ contentVisibility: 'auto', containIntrinsicSize: 'auto 3000px' }}>
      <MediaImage src={`clips/${name}.mp4`} fit="cover" width={100} height={3000} />
    </section>
  )
  await render(
    <div style={{ height: 400, overflow: 'auto' }}>
      {section('near')}
      {section('far')}
      <MediaImage src="clips/never-seen.mp4" width={0} height={0} />
    </div>,
  )
  const asked = () => videoPlayerPool().entries.map(({ key }) => key)
  // This clip has no size and counts as on screen. Waiting for it gives the observers time to
  // report before the absence of the far clip is checked.
  await expect.poll(asked).toContain('clips/never-seen.mp4')
  expect(asked()).not.toContain('clips/far.mp4')
})
