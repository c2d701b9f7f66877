import { createContext, use, useEffect, type KeyboardEvent, type MouseEvent } from 'react'

interface MenuShortcuts {
  register(key: string, run: () => void): void
  unregister(key: string): void
  close(): void
  press(event: KeyboardEvent): void
}

/** Single keys that run items of one shown menu panel. It holds no state that is drawn. */
export function createMenuShortcuts(): MenuShortcuts {
  let panel: Element | undefined
  const handlers = new Map<string, () => void>()
  return {
    register: (key, run) => void handlers.set(key, run),
    unregister: (key) => void handlers.delete(key),
    // The menu takes this as if the user had pressed it, and gives the focus back as usual.
    close: () => panel?.dispatchEvent(new window.KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
    press(event) {
      const run = handlers.get(event.key.toLowerCase())
      if (!run || event.metaKey || event.ctrlKey || event.altKey) return
      event.preventDefault()
      panel = event.currentTarget
      run()
    },
  }
}

export const MenuShortcutsContext = createContext<MenuShortcuts | null>(null)

export function useMenuShortcut(
  shortcut: string | undefined,
  onClick: ((event: MouseEvent<HTMLDivElement>) => void) | undefined,
) {
  const shortcuts = use(MenuShortcutsContext)
  useEffect(() => {
    if (!shortcut || !shortcuts || !onClick) return
    const key = shortcut.toLowerCase()
    shortcuts.register(key, () => {
      onClick(new window.MouseEvent('click') as unknown as MouseEvent<HTMLDivElement>)
      shortcuts.close()
    })
    return () => shortcuts.unregister(key)
  }, [shortcut, shortcuts, onClick])
}
