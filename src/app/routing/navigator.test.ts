/*
 * Exercises the route stack and the page functions on top of it: how openers get their answers,
 * what may stay above what, and who may close a route. Pushes change the stack synchronously, so
 * most checks read it at once. Pages opened by id go through an asynchronous builder first, hence
 * the `vi.waitFor` calls.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { navigator, type RouteKind } from '@/app/routing/navigator'
import { pageIdForRoute, pushPage, registerPageBuilder, resetToPage } from '@/app/routing/pages'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const open = () => navigator().routes.value.map((route) => route.name)
const push = (name: string, kind: RouteKind = 'page', more = {}) =>
  navigator().push<string>({ name, kind, content: null, ...more })

beforeEach(() => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  // The first page can't be closed by `pop` or `close`, so 'home' stays at the bottom of the stack
  // in every test that doesn't replace it.
  navigator().replaceAll({ name: 'home', kind: 'page', content: null })
})

test('every route answers its opener, whatever takes it away', async () => {
  const answers = [push('a'), push('b', 'sheet'), push('c', 'dialog')]
  // Index 2 is 'b', between 'a' and 'c', so this closes a route from the middle of the stack.
  navigator().close(navigator().routes.value[2]!, 'beneath')
  navigator().pop('top')
  navigator().replaceAll({ name: 'other', kind: 'page', content: null })
  expect(await Promise.all(answers)).toEqual([undefined, 'beneath', 'top'])
  // Only the first page is left, and popping it does nothing.
  navigator().pop()
  expect(open()).toEqual(['other'])
})

test('a message that is being read stays above a page that opens meanwhile, and still answers', async () => {
  const told = push('message', 'dialog', { passing: true })
  navigator().popToFirst()
  // A new page lifts the passing message above itself under a fresh key; its pending answer has to
  // move along, or `told` would never resolve.
  void push('page')
  expect(open()).toEqual(['home', 'page', 'message'])
  // Only pages lift a passing route, so this dialog lands on top of the message.
  void push('question', 'dialog')
  expect(open()).toEqual(['home', 'page', 'message', 'question'])
  navigator().pop()
  navigator().pop('read')
  expect([await told, open()]).toEqual(['read', ['home', 'page']])
})

test('a person leaves the top route only, when its guard lets them and it may be left', async () => {
  void push('page')
  const asked = vi.fn(async () => false)
  const stop = navigator().guard(navigator().top!, asked)
  expect(await navigator().leave()).toBe(false)
  stop()
  // Without a guard `dismissible` decides. The false binds only `leave`: the plain `pop` below
  // still closes the dialog.
  void push('question', 'dialog', { dismissible: false })
  expect(await navigator().leave()).toBe(false)
  navigator().pop()
  expect(await navigator().leave()).toBe(true)
  expect(await navigator().leave()).toBe(false)
  expect([open(), asked.mock.calls.length]).toEqual([['home'], 1])
})

test('a guard that takes its time closes no route that came above meanwhile', async () => {
  void push('page')
  let allow = (_: boolean) => {}
  navigator().guard(
    navigator().top!,
    () =>
      new Promise<boolean>((resolve) => {
        allow = resolve
      }),
  )
  // `leave` calls the guard before it first yields, so `allow` is already the real resolver when
  // it is used below.
  const left = navigator().leave()
  void push('result', 'dialog')
  allow(true)
  expect(await left).toBe(false)
  expect(open()).toEqual(['home', 'page', 'result'])
})

test('pages open by id; the first builder stays, and one that declines leaves the stack alone', async () => {
  expect(pageIdForRoute('/page_faceswap')).toBeNull()
  expect(registerPageBuilder('page_faceswap', async ({ projectDir }) => String(projectDir))).toBe(true)
  expect(registerPageBuilder('page_faceswap', async () => 'second')).toBe(false)
  registerPageBuilder('page_template_trim', async () => null)
  expect(['page_faceswap', '/page_faceswap', '/page_home'].map(pageIdForRoute)).toEqual([
    'page_faceswap',
    'page_faceswap',
    null,
  ])
  void push('below')
  // The builder's null is seen before anything is popped, so 'below' survives; the next reset does
  // clear it.
  await resetToPage('page_template_trim')
  expect(open()).toEqual(['home', 'below'])
  const answer = resetToPage('page_faceswap', { projectDir: 'projects/1/' })
  await vi.waitFor(() => expect(open()).toEqual(['home', '/page_faceswap']))
  expect(navigator().top).toMatchObject({ content: 'projects/1/', arguments: { projectDir: 'projects/1/' } })
  expect(await pushPage('page_template_trim')).toBeUndefined()
  navigator().pop('done')
  expect(await answer).toBe('done')
})

test('of pages that are asked for at once, one opens', async () => {
  const build = vi.fn(async () => 'page')
  registerPageBuilder('page_faceswap', build)
  // Both calls see the same routes array, so the second finds the id under way and yields
  // undefined without building.
  const answers = [pushPage('page_faceswap'), pushPage('page_faceswap')]
  expect(await answers[1]).toBeUndefined()
  await vi.waitFor(() => expect(open()).toEqual(['home', '/page_faceswap']))
  expect(build).toHaveBeenCalledOnce()
  navigator().pop('done')
  expect(await answers[0]).toBe('done')
  void resetToPage('page_faceswap')
  expect(await resetToPage('page_faceswap')).toBeUndefined()
  // One build from the two pushes and one from the two resets.
  expect(build).toHaveBeenCalledTimes(2)
  await vi.waitFor(() => expect(open()).toEqual(['home', '/page_faceswap']))
  navigator().pop()
  // One that was closed meanwhile is in nobody's way.
  registerPageBuilder('page_template_trim', async () => {
    // The routes array is replaced twice during the build, yet no unknown page remains in it, so
    // the result still opens.
    void push('trim')
    navigator().pop()
    return 'result'
  })
  void pushPage('page_template_trim')
  await vi.waitFor(() => expect(open()).toEqual(['home', '/page_template_trim']))
})
