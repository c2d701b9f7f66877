/*
 * Checks that protected text opens again after a restart, under an older machine identifier too,
 * and passes unchanged through a machine that can't read it. Resetting the modules stands for a
 * new run, as it empties the remembered forms.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/**
 * Hoisted because `vi.mock` is moved above the imports; the tests change machine by replacing
 * `ids` on this shared object.
 */
const machine = vi.hoisted(() => ({ ids: ['this machine'] }))
vi.mock('./machine-id', () => ({ getMachineIds: () => machine }))

beforeEach(() => vi.resetModules())

test('a secret opens in a later run on the same machine, and elsewhere survives being written back', async () => {
  const first = await import('./protected-text')
  const stored = first.protectText('s3cret')
  expect(stored).not.toContain('s3cret')

  vi.resetModules()
  const elsewhere = await import('./protected-text')
  machine.ids = ['another machine']
  expect(elsewhere.protectText(elsewhere.revealText(stored))).toBe(stored)

  machine.ids = ['new identifier', 'this machine']
  expect(elsewhere.revealText(stored)).toBe('s3cret')
  expect(elsewhere.revealText('never protected')).toBe('never protected')
})
