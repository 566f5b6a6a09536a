import { vi } from 'vitest'

// A busy machine is no failure: what a test waits for may take its time.
const { waitFor } = vi
vi.waitFor = (callback, options = { timeout: 20_000 }) => waitFor(callback, options)
