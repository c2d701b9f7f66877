import { expect, test } from 'vitest'
import { BlockErrorBoundary } from './BlockFallback'

test('a block that could not be drawn half-written is drawn once it is whole', () => {
  const failed = { code: '--- a/x', error: new Error('Missing header') }
  const props = { code: '--- a/x\n+++ b/x', language: 'diff', children: null }
  // React lays the new state over the old one.
  expect({ ...failed, ...BlockErrorBoundary.getDerivedStateFromProps(props, failed) }.error).toBeUndefined()
})
