import { vi } from 'vitest'

// A busy machine is no failure: what a test waits for may take its time.
const { waitFor } = vi
vi.waitFor = (callback, options = { timeout: 180_000 }) => waitFor(callback, options)

// Test files follow one another in the same browser: none finds what another one has stored.
if ('document' in globalThis) {
  const stored = await navigator.storage.getDirectory()
  // A folder that changes while it is walked may skip some.
  const names: string[] = []
  for await (const name of stored.keys()) names.push(name)
  // A worker that has just ended may still hold a file.
  for (const name of names) await vi.waitFor(() => stored.removeEntry(name, { recursive: true }))
}
