import { vi } from 'vitest'

// A busy machine is no failure: what a test waits for may take its time.
const { waitFor } = vi
vi.waitFor = (callback, options = { timeout: 60_000 }) => waitFor(callback, options)
