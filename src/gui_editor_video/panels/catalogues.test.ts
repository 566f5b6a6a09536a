/*
 * Checks which file and which uniform values a catalogue entry ends up with, by parsing a small
 * catalogue and passing its entries through withOwnFile.
 */
import { expect, test } from 'vitest'
import { parseContentSections } from '@/content/catalogue'
import { withOwnFile } from '@/gui_editor_video/panels/catalogues'

test('an entry stands for its first attachment, with the values that its shader begins with', () => {
  // The last one has no default and is missing from the expected values.
  const uniforms = { soft: { default: 0.5, min: 0 }, color: { default: [1, 0] }, turned: { default: true }, odd: {} }
  const data = {
    'previews/fade.mp4': { attachments: ['metal/fade.metal', 'other.glsl'], uniforms },
    'previews/warm.jpg': { attachments: ['warm.cube'] },
    'glsl/grain.glsl': null,
    'glsl/rain.glsl': {},
  }
  const { path, sections } = parseContentSections('looks/config.json', { All: { data } })
  const items = sections[0]!.mediaItems.map((item) => withOwnFile(path, item))
  // The entry that is null is left out, while the empty one stays and is its own file.
  expect(items.map(({ filePath }) => filePath)).toEqual([
    'looks/glsl/fade.glsl',
    'looks/warm.cube',
    'looks/glsl/rain.glsl',
  ])
  expect(items[0]!.metadata.uniforms).toEqual({ soft: 0.5, color: [1, 0], turned: true })
})
