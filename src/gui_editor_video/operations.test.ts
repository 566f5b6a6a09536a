import { expect, it } from 'vitest'
import { OperationLifecycle } from '@/gui_editor_video/operations'

it('ends the running jobs of a session, and starts none until the next one opens', async () => {
  const operations = new OperationLifecycle()
  const stopped = new Promise((resolve) => {
    void operations
      .run((signal) => new Promise<void>((end) => signal.addEventListener('abort', () => end())))
      .then(resolve)
  })
  operations.enrol(() => Promise.reject(new Error('stuck')))
  await operations.awaitEngineIdle()
  const { epoch } = operations
  const stop = operations.stopAll({ close: true })
  expect(await operations.run(async () => 'late')).toBeNull()
  await stop
  await stopped
  expect(operations.epoch).toBe(epoch + 1)
  await operations.reopen()
  expect(await operations.run(async () => 'new')).toBe('new')
})
