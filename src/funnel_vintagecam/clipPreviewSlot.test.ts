/*
 * Checks what a preview slot remembers without a player, and when playback counts as ended.
 */
import { expect, it } from 'vitest'
import { ClipPreviewSlot, isAtPlaybackEnd } from '@/funnel_vintagecam/clipPreviewSlot'
import { ValueNotifier } from '@/platform/notifier'
import type { Player } from '@/platform/player'

it('remembers where a clip stood while its preview has no player', () => {
  const slot = new ClipPreviewSlot(1, 12_500)
  expect(slot.state).toEqual({ durationMs: 12_500, positionMs: 0, playing: false })
  const state = { playing: true, ended: false, position: 3, duration: 10, width: 4, height: 3 }
  slot.attach({ state: new ValueNotifier(state) } as Partial<Player> as Player)
  slot.attach(null)
  // The player's 3 seconds become 3000 ms, but its duration of 10 does not replace the slot's own.
  expect(slot.state).toEqual({ durationMs: 12_500, positionMs: 3000, playing: true })
})

it('ends 50 ms before the trimmed end', () => {
  // 0.8 of 12,500 is 10,000, so the end begins at 9950.
  expect([9940, 9960].map((position) => isAtPlaybackEnd(position, 0.8, 12_500))).toEqual([false, true])
  expect(isAtPlaybackEnd(0, 0.8, 0)).toBe(false)
})
