import { describe, expect, it } from 'vitest'
import { readFlowManifest } from '@/remote_ui/packages/manifest'
import { isOlderVersion, parseVersionParts } from '@/remote_ui/packages/version'

const read = (manifest: Record<string, unknown>) =>
  readFlowManifest(manifest, 'key', {
    screen: async (name) => `text of ${name}`,
    content: async () => ({ lists: {} }),
    copy: Promise.resolve(null),
  })

describe('manifest', () => {
  it('reads screens, pages, branch and popup style', async () => {
    const flow = await read({
      screens: ['a', 'b'],
      pages: { main: { portrait: 'a', landscape: 'b' } },
      branch: { after: 'b', screens: ['c'] },
      dots: { count: 2 },
      pageBackdrop: '0x80FFFFFF',
    })
    expect(flow).toMatchObject({
      screens: ['text of a', 'text of b'],
      content: { lists: {} },
      branch: { after: 1, screens: ['text of c'] },
      dots: { first: 0, count: 2 },
      pageBackdrop: 0x80ffffff,
      progressHeader: true,
    })
    expect(flow.pages.get('main')).toEqual({ portrait: 'a', landscape: 'b' })

    const popup = await read({ screens: ['a'], popup: { style: 'Sheet', insets: [24, 16], barrierColor: '-1' } })
    expect(popup).toMatchObject({
      content: null,
      popup: {
        style: 'dialog',
        dismissible: true,
        insets: { horizontal: 24, vertical: 16 },
        barrierColor: 0xffffffff,
        radius: null,
      },
    })
  })

  it.each<[Record<string, unknown>, string]>([
    [{}, '"screens" must be a list of file names'],
    [{ screens: ['../other/secret'] }, '"screens" must be a list of file names'],
    [{ screens: ['a'], branch: { after: 'a', screens: ['..\\b'] } }, '"branch.screens" must be a list of file names'],
    [{ screens: ['a'], branch: { screens: [] } }, 'branch.after must name a screen'],
    [{ screens: ['a'], pages: { main: { portrait: 'a', landscape: 'b' } } }, 'page "main" must name a portrait'],
    [{ screens: ['a', 'b', 'c', 'd'], dots: { first: 2, count: 3 } }, 'dots window 2..4 is outside'],
    [{ screens: ['a'], progressHeader: 'no' }, '"progressHeader" is malformed'],
    [{ screens: ['a'], pageBackdrop: '#FFFFFF' }, 'pageBackdrop must be an 0xAARRGGBB literal, got "#FFFFFF"'],
    [{ screens: [], popup: {} }, 'a popup manifest must list at least one screen'],
    [{ screens: ['a'], popup: {}, variant: 1 }, '"variant" is invalid in a popup manifest'],
    [{ screens: ['a'], popup: { dismissible: 'false' } }, 'popup.dismissible is malformed: "false"'],
    [{ screens: ['a'], popup: { insets: [24, 16, 0, 0] } }, 'popup.insets is malformed: [24,16,0,0]'],
  ])('refuses %j', async (manifest, message) => {
    await expect(read(manifest)).rejects.toThrow(message)
  })
})

describe('versions', () => {
  it.each([
    ['3.0.0-beta+7', [3, 0, 0, 7]],
    ['2.14', [2, 14, 0, 0]],
    ['2.x', null],
  ])('%s', (text, parts) => expect(parseVersionParts(text)).toEqual(parts))

  it.each([
    ['2.14.0+9', '2.14.0+10', true],
    ['2.14', '2.14.0+0', false],
    ['2.9', '2.10', true],
    ['2.x', '3', false],
    [null, '3', false],
  ])('%s below %s: %s', (version, minimum, older) => expect(isOlderVersion(version, minimum)).toBe(older))
})
