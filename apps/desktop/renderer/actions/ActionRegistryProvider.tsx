import { useEffect, useState, type ReactNode } from 'react'
import { createActionRegistry } from './action-registry'
import { followFocus } from './keybinding-context'
import { ActionRegistryContext } from './use-action'

/** Hears every key before the page does, and runs the action that it stands for. */
export function ActionRegistryProvider({ children }: { children: ReactNode }) {
  const [registry] = useState(createActionRegistry)
  useEffect(() => followFocus(), [])
  useEffect(() => {
    window.addEventListener('keydown', registry.handleKey, { capture: true })
    return () => window.removeEventListener('keydown', registry.handleKey, { capture: true })
  }, [registry])
  return <ActionRegistryContext value={registry}>{children}</ActionRegistryContext>
}
