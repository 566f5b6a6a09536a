/*
 * Checks how work in Tasks is ordered and cancelled: inTurn waits for what came before it, atOnce
 * does not, and stop() reaches only what has already arrived. Loops around breathe() keep a task
 * running until the test ends or stops it.
 */
import { expect, test } from 'vitest'
import { Tasks } from '@/engine/vision/tasks'

const cancelled = { status: 'rejected', reason: expect.objectContaining({ code: 'cancelled' }) }

/** Work that goes on until it is stopped or `end` is called. */
function longWork(tasks: Tasks) {
  let ended = false
  const work = async () => {
    while (!ended) await tasks.breathe()
    return 'ended'
  }
  return { work, end: () => (ended = true) }
}

test('operations take turns, also after one that failed, and questions overtake them', async () => {
  const tasks = new Tasks()
  const order: string[] = []
  const { work, end } = longWork(tasks)
  const first = tasks.inTurn(work).then(() => order.push('first'))
  const broken = tasks.inTurn(() => {
    order.push('broken')
    throw new Error('broken')
  })
  const last = tasks.inTurn(() => order.push('last'))
  // This resolves while `first` still loops. Only then does end() let the turn pass on, so the
  // order is fixed.
  await tasks.atOnce(() => order.push('question'))
  end()
  await expect(broken).rejects.toThrow('broken')
  await Promise.all([first, last])
  expect(order).toEqual(['question', 'first', 'broken', 'last'])
})

test('stopping ends what came before it, and nothing that comes after', async () => {
  const tasks = new Tasks()
  // With nothing open, this stop has to clear itself, or the work below would wrongly be
  // cancelled.
  await tasks.stop()
  const before = Promise.allSettled([
    tasks.inTurn(longWork(tasks).work),
    tasks.inTurn(() => 'waiting'),
    tasks.atOnce(longWork(tasks).work),
  ])
  await tasks.breathe()
  const stopped = tasks.stop()
  const between = Promise.allSettled([tasks.inTurn(longWork(tasks).work)])
  // Takes the place of the first stop before that has ended. `between` waited for the first one,
  // wakes to find this one under way and is cancelled; `after` waits for this one and runs.
  const stoppedAgain = tasks.stop()
  const after = [tasks.inTurn(() => 'operation'), tasks.atOnce(() => 'question')]
  await stopped
  expect(await before).toEqual([cancelled, cancelled, cancelled])
  await stoppedAgain
  expect(await between).toEqual([cancelled])
  expect(await Promise.all(after)).toEqual(['operation', 'question'])
})
