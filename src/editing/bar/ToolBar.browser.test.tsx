/*
 * Renders the bar in a browser and follows two kinds of menu. One holds only groups, which stay
 * visible above their tools; the other mixes tools and groups, so an opened group replaces the
 * menu. Both hooks run before each test, though the second stands further down: the environment is
 * set first, then the tools are added to the registry.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { updateScreenMetrics } from '@/app/screen'
import type { MenuTool, Tool, ToolMenu } from '@/app/tools'
import { ToolBar } from '@/editing/bar/ToolBar'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

// Both names have two words, so an upright bar lets them take their own width, while a bar at the
// side shrinks them to fit.
it.each([390, 1280])('draws a long word of a tool smaller instead of breaking it, %i wide', async (width) => {
  // The kinds differ because the bar uses them as keys; the shared name is why the label is looked
  // up with first().
  const tools = (['cut', 'colorize'] as const).map((kind): Tool => ({ kind, name: 'common.backgroundEraser' }))
  appRegistry().add({ tools })
  updateScreenMetrics({ width, height: 800, safe: { top: 0, right: 0, bottom: 0, left: 0 } })
  await render(<ToolBar menu={tools} open={null} onTool={() => {}} />)
  // A font that arrives later would change the measured widths.
  await document.fonts.ready
  // The range covers only the first ten letters, so a break inside that word would give two
  // rectangles instead of one.
  const word = document.createRange()
  const label = page.getByText('Background Eraser').first().element()
  word.setStart(label.firstChild!, 0)
  word.setEnd(label.firstChild!, 'Background'.length)
  await vi.waitFor(() => {
    expect(word.getClientRects()).toHaveLength(1)
    const button = label.closest('button')!.getBoundingClientRect()
    expect(word.getBoundingClientRect().width).toBeLessThanOrEqual(button.width)
  })
})

/**
 * Having a panel is what makes a tool one that stays open, and so gives its button a pressed
 * state.
 */
const panel = async () => ({ Panel: () => null })
const button = (name: string) => page.getByRole('button', { name, exact: true })

beforeEach(() =>
  appRegistry().add({
    tools: [
      { kind: 'crop', name: 'common.crop' },
      { kind: 'eraser', name: 'common.eraser' },
      { kind: 'tune', name: 'editor.tune' },
    ],
  }),
)

it('keeps all groups in sight, and shows the one of the tool that opens', async () => {
  const menu: ToolMenu = [
    { kind: 'photoEdit', children: [{ kind: 'crop', panel }] },
    { kind: 'photoAdjust', children: [{ kind: 'tune', panel }] },
  ]
  const bar = (open: 'crop' | 'tune' | null) => <ToolBar menu={menu} open={open} onTool={() => {}} />
  const { rerender } = await render(bar(null))
  // Until a group is chosen, the first one stands open. This click therefore has to replace Edit's
  // tools with those of Adjust.
  await button('Adjust').click()
  await expect.element(button('Crop')).not.toBeInTheDocument()
  await expect.element(button('Edit')).toHaveAttribute('aria-expanded', 'false')
  // Crop is not among the tools shown, so the effect looks up its way. That is empty, as Edit
  // holds crop alone, and an empty way opens the first group, Edit.
  await rerender(bar('crop'))
  await expect.element(button('Crop')).toHaveAttribute('aria-pressed', 'true')
})

it('lets a group take the place of the menu, and leads back step by step', async () => {
  const [onTool, onBack] = [vi.fn<(tool: MenuTool) => void>(), vi.fn()]
  // Two tools keep this a real group; with one it would act as that tool itself.
  const inner: ToolMenu = [{ kind: 'tune', panel }, { kind: 'colorize' }]
  const menu: ToolMenu = [
    {
      kind: 'photoEdit',
      children: [
        { kind: 'crop', panel },
        { kind: 'photoAdjust', children: inner },
      ],
    },
    { kind: 'eraser' },
    { kind: 'photoBeauty', children: [{ kind: 'cut', panel }] },
  ]
  const stateOf = ({ kind }: MenuTool) => ({ disabled: kind === 'crop', hasKeyframes: kind === 'tune' })
  await render(<ToolBar menu={menu} open={null} onTool={onTool} stateOf={stateOf} onBack={onBack} />)
  // What has no controls acts at once and never looks open.
  await button('Eraser').click()
  expect(onTool).toHaveBeenCalledExactlyOnceWith({ kind: 'eraser' })
  // Without a panel the attribute is missing altogether; a closed tool that has one would say
  // "false".
  await expect.element(button('Eraser')).not.toHaveAttribute('aria-pressed')
  // A group of one is its tool.
  await button('Beauty').click()
  expect(onTool).toHaveBeenLastCalledWith({ kind: 'cut', panel })

  await button('Edit').click()
  await expect.element(button('Eraser')).not.toBeInTheDocument()
  await expect.element(button('Crop')).toBeDisabled()
  await button('Adjust').click()
  await expect.element(button('Tune')).toHaveAccessibleDescription('Has keyframes')
  // The way shrinks from Edit and Adjust to Edit, then to nothing. Only at the outermost menu does
  // the same button call onBack.
  await button('Back').click()
  await button('Back').click()
  await expect.element(button('Eraser')).toBeInTheDocument()
  expect(onBack).not.toHaveBeenCalled()
  await button('Back').click()
  expect(onBack).toHaveBeenCalledOnce()
})
