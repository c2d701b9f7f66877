/*
 * Checks both registries through their public calls alone, each test on a registry of its own, so
 * no layer leaks from one into the next.
 */
import { expect, test, vi } from 'vitest'
import { createDismissibleLayerRegistry, createModalRegistry } from './window-layers'

test('the top layer goes back a step, and then closes', () => {
  const { registerLayer, getTopLayer, handleEscape, hasOpenLayers } = createDismissibleLayerRegistry()
  expect([handleEscape(), getTopLayer()]).toEqual([false, null])
  const calls = vi.fn<(what: string) => void>()
  const island = { id: 'island', type: 'island', priority: 5, close: () => calls('close') } as const
  registerLayer(island)
  registerLayer({ id: 'low', type: 'modal', close: () => calls('low') })
  // The first Escape finds steps at 1, so back returns true and nothing closes. The second finds
  // 0, back returns false and close runs.
  let steps = 1
  const undo = registerLayer({ ...island, canBack: () => true, back: () => steps-- > 0 })
  expect([handleEscape(), calls.mock.calls]).toEqual([true, []])
  expect([handleEscape(), calls.mock.calls]).toEqual([true, [['close']]])
  undo()
  // Registered after the first island, low was still under it, as its priority counts as 0 against
  // 5.
  expect(getTopLayer()?.id).toBe('low')
  registerLayer({ id: 'low', type: 'modal', isOpen: false, close: () => {} })
  expect(hasOpenLayers()).toBe(false)
})

test('of two open dialogs the inner one closes first', () => {
  const { registerModal, closeTopModal, hasOpenModals } = createModalRegistry()
  const closed: string[] = []
  const open = (name: string, priority?: number) => {
    const undo = registerModal(() => {
      closed.push(name)
      // Closing takes nothing out of the registry: without this undo the loop below would never
      // end.
      undo()
    }, priority)
  }
  open('urgent', 1)
  open('outer')
  open('inner')
  while (hasOpenModals()) closeTopModal()
  expect([closed, closeTopModal()]).toEqual([['urgent', 'inner', 'outer'], false])
})
