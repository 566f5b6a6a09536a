/*
 * Feeds one error of each kind to `handleJobError` and checks what the person gets to see. The
 * real navigator runs on a fake platform, so a message shows up as a dialog route on top of the
 * one page put there before each test. A row of the table holds a name, the error, and a part of
 * the expected text, or null where nothing may be shown.
 */
import type { ReactElement } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import {
  CloudFunctionException,
  JobCancelledException,
  JobFailedException,
  QuietStop,
  UserFacingError,
} from '@/app/errors'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { handleJobError } from '@/startup/handleJobError'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
beforeEach(async () => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  navigator().replaceAll({ name: 'page', kind: 'page', content: null })
  // Gives the fake a session whose token can be renewed. The `unauthenticated` row needs it to end
  // in silence; without a token the handler would say that the session expired and ask for a
  // sign-in.
  await platform.cloud.auth.signInAnonymously()
})

/**
 * A subclass the handler does not know by name: its words must come through by way of
 * `UserFacingError` alone.
 */
class LensCovered extends UserFacingError {
  readonly userMessage = 'Uncover the lens'
}

it.each([
  ['a cancelled job', new JobCancelledException('x'), 'Process is cancelled.'],
  ['a refused file', new JobFailedException('x', '1', 415, 'bad_media'), 'This file could not be used'],
  ['a photo without a sky', new JobFailedException('x', '1', 415, 'no_sky'), 'No sky can be seen'],
  ['a photo without clothes', new JobFailedException('x', '1', 422, 'no_clothes'), 'Hardly any clothes'],
  ['a face that is missing', new JobFailedException('x', '1', 415, 'no_face'), 'shows the face from the front'],
  ['a failed job', new JobFailedException('x', '1', 500, 'internal'), 'your credits are back'],
  [
    'a job that still runs',
    new JobFailedException('Estimation timeout', '1'),
    'We will tell you as soon as it is ready',
  ],
  ['a failure with words of its own', new LensCovered('x'), 'Uncover the lens'],
  ['a slow function', new CloudFunctionException('x', 'timeout'), 'An error occurred. Please try again later.'],
  ['a lost connection', new PlatformError('network-request-failed', 'x'), 'Network error'],
  ['a full device', new PlatformError('no-space', 'x'), 'Free up some storage'],
  ['a stop that was told already', new QuietStop('x'), null],
  ['a session that can be renewed', new PlatformError('unauthenticated', 'x'), null],
  ['a damaged picture', new PlatformError('bad-media', 'x'), 'This file could not be used'],
  ['anything unknown', new Error('x'), 'An error occurred. Please try again later.'],
])('tells of %s', async (_, error, message) => {
  // Not awaited yet, because the dialog has to be examined while the handler is still under way.
  const handled = handleJobError(error)
  if (message === null) {
    // One route is the page from `beforeEach`, so a length of 1 means that nothing was opened over
    // it.
    expect([await handled, navigator().routes.value.length]).toEqual([false, 1])
    return
  }
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'))
  expect((navigator().top!.content as ReactElement<{ message: string }>).props.message).toContain(message)
  // Closes the message, after which the handler's answer can be read. It is false, since telling
  // of a failure does not solve it.
  navigator().pop()
  expect(await handled).toBe(false)
})
