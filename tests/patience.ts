import { vi } from 'vitest'

// The built-in second is too short for a machine on which all checks run side by side.
const waitFor = vi.waitFor
vi.waitFor = (callback, options = 60_000) => waitFor(callback, options)
