import { useEffect } from 'react'

export type DismissibleLayerType = 'dialog' | 'popover' | 'island' | 'modal' | 'custom'

/** Something over the page that Escape steps back in or closes. */
export interface DismissibleLayerRegistration {
  /** A second layer of the same id takes the place of the first. */
  id: string
  type: DismissibleLayerType
  /** The highest is on top. */
  priority?: number
  isOpen?: boolean
  close: () => void
  canBack?: () => boolean
  /** True when there was a step to go back. */
  back?: () => boolean
}

export function createDismissibleLayerRegistry() {
  const layers = new Map<string, DismissibleLayerRegistration>()
  const findTop = () =>
    [...layers.values()]
      .filter(({ isOpen = true }) => isOpen)
      .reduce<DismissibleLayerRegistration | undefined>(
        (top, layer) => (top && (top.priority ?? 0) > (layer.priority ?? 0) ? top : layer),
        undefined,
      )
  return {
    /** Gives back its undo. */
    registerLayer: (layer: DismissibleLayerRegistration): (() => void) => {
      // The last in the map is the one registered last.
      layers.delete(layer.id)
      layers.set(layer.id, layer)
      return () => {
        if (layers.get(layer.id) === layer) layers.delete(layer.id)
      }
    },
    hasOpenLayers: () => findTop() !== undefined,
    getTopLayer: () => {
      const top = findTop()
      return top ? { id: top.id, type: top.type, priority: top.priority ?? 0 } : null
    },
    closeTop: (): boolean => {
      const top = findTop()
      top?.close()
      return top !== undefined
    },
    handleEscape: (): boolean => {
      const top = findTop()
      if (!top) return false
      if (!top.canBack?.() || !top.back?.()) top.close()
      return true
    },
  }
}

export function createModalRegistry() {
  const modals = new Set<{ close: () => void; priority: number }>()
  return {
    /** Gives back its undo. */
    registerModal: (close: () => void, priority = 0): (() => void) => {
      const modal = { close, priority }
      modals.add(modal)
      return () => void modals.delete(modal)
    },
    hasOpenModals: () => modals.size > 0,
    /** Of several with the same priority, the one that opened last. */
    closeTopModal: (): boolean => {
      const top = [...modals].reverse().sort((a, b) => b.priority - a.priority)[0]
      top?.close()
      return top !== undefined
    },
  }
}

// A page has one of each.
export const dismissibleLayers = createDismissibleLayerRegistry()
export const modals = createModalRegistry()

/** Keep the registration the same object from one drawing to the next: a new one rises above its equals. */
export function useRegisterDismissibleLayer(layer: DismissibleLayerRegistration | null): void {
  useEffect(() => (layer ? dismissibleLayers.registerLayer(layer) : undefined), [layer])
}

/** While it is open, the key that closes the window closes it instead. */
export function useRegisterModal(isOpen: boolean, close: () => void, priority = 0): void {
  useEffect(() => (isOpen ? modals.registerModal(close, priority) : undefined), [isOpen, close, priority])
}
