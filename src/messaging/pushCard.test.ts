/*
 * Presents cards with a small layout given as asset files, and follows them through the list of
 * notices and the analytics events. A link that names an unavailable card must show nothing, while
 * a plain message uses the built-in design and leaves by its timer.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { analytics } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { overlayNotices } from '@/gui_widgets/popups/notices'
import { showPushCard } from '@/messaging/pushCard'
import { appWithFiles } from '@/remote_ui/testing'

beforeEach(() => {
  // Months count from 0, so this is noon on the first of June.
  vi.useFakeTimers({ now: new Date(2025, 5, 1, 12) })
  appWithFiles({
    'assets/rfw/push_card.json': JSON.stringify({ screens: ['push_card'], popup: {} }),
    'assets/rfw/push_card.rfwtxt': 'import app widget root = AppText(text: data.notif.title)',
  })
  navigator().push({ name: 'home', kind: 'page', content: null })
})
afterEach(() => {
  vi.useRealTimers()
})

it('shows a message above the page for a while, unless its own card cannot be had', async () => {
  const event = vi.spyOn(analytics(), 'event')
  await showPushCard({ id: '1', link: 'https://host/?card=no_such_card' })
  expect(overlayNotices().notices.value).toEqual([])
  await showPushCard({ id: '2', title: 'Hi' })
  expect(overlayNotices().notices.value).toHaveLength(1)
  // One second more than the 8000 ms a card lives, so it ends as a timeout.
  await vi.advanceTimersByTimeAsync(9000)
  expect(overlayNotices().notices.value).toEqual([])
  expect(event).toHaveBeenCalledWith(
    'ui_popup_done',
    expect.objectContaining({ popup: 'push_card', action: 'timeout' }),
  )
})
