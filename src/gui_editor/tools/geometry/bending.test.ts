/*
 * Checks how PeopleApart remembers its searches, using a fake session whose state is moved by hand
 * between two steps.
 */
import { expect, it, vi } from 'vitest'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { PeopleApart } from '@/gui_editor/tools/geometry/bending'
import { ValueNotifier } from '@/platform/notifier'

it('looks for people once in each step, and for what is behind them only where that may have moved', async () => {
  const steps = [{ id: 0 }, { id: 1 }]
  const state = new ValueNotifier({ tool: { work: { steps, at: 0 } } })
  const peopleApart = vi.fn(async (prefix: string, behind?: string) => ({ behind: behind ?? `${prefix}wall` }))
  const session = {
    state,
    newFilePrefix: () => 'new-',
    ask: (question: (vision: object) => unknown) => question({ peopleApart }),
  }
  const people = new PeopleApart(session as unknown as EditSession)
  const first = await people.find()
  people.behind = first!.behind
  state.value = { tool: { work: { steps, at: 1 } } }
  expect(await people.find()).toEqual({ behind: 'new-wall' })
  // Both answers read 'new-wall', so only the recorded arguments show that the second search was
  // given what the first had found.
  expect(peopleApart.mock.calls).toEqual([
    ['new-', undefined],
    ['new-', 'new-wall'],
  ])
  // Back at the first step the very same object must come, without a third search.
  state.value = { tool: { work: { steps, at: 0 } } }
  expect(await people.find()).toBe(first)
  expect(peopleApart).toHaveBeenCalledTimes(2)
})
