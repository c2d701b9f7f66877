import { createContext, use, useEffect, useInsertionEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { getActionTextKey } from './action-text'
import type { ActionHandler, ActionRegistry } from './action-registry'
import type { ActionId } from './actions'

export const ActionRegistryContext = createContext<ActionRegistry | null>(null)

export function useActionRegistry(): ActionRegistry {
  const registry = use(ActionRegistryContext)
  if (!registry) throw new Error('useActionRegistry must be used within ActionRegistryProvider')
  return registry
}

/** Does the action while the component is shown. Of several, the first that is enabled does it. */
export function useAction(
  actionId: ActionId,
  handler: () => void,
  options: Pick<ActionHandler, 'enabled'> = {},
): void {
  const { register } = useActionRegistry()
  const latest = useRef({ handler, ...options })
  useInsertionEffect(() => {
    latest.current = { handler, ...options }
  })
  useEffect(
    () =>
      register({
        actionId,
        handler: () => latest.current.handler(),
        enabled: () => latest.current.enabled?.() ?? true,
      }),
    [register, actionId],
  )
}

/** The action's key, as it is shown to people. */
export function useHotkeyLabel(actionId: ActionId): string | null {
  return useActionRegistry().getHotkeyDisplay(actionId)
}

/** What the action is called, and its key. */
export function useActionLabel(actionId: ActionId): { label: string; hotkey: string | null } {
  const { t } = useTranslation()
  return { label: t(getActionTextKey(actionId)), hotkey: useHotkeyLabel(actionId) }
}
