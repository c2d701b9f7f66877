import { beforeAll, vi } from 'vitest'

// A clock that one file has stopped would stand still for all that come after it in the same process. As the first of
// these it runs last.
beforeAll(() => () => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})
