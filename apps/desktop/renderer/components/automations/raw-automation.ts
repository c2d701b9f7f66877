/*
 * Renders an automation as indented JSON for display, passing its actions through a filter that
 * masks webhook credentials. Fields that are undefined don't appear in the text.
 */
import { isSecretName } from '@lumet/core/secret-names'
import { isTemplatedValue } from '@lumet/shared/automations/templated-value'
import type { AutomationListItem, ShownAction } from '@/lib/automations/automation-item'

/**
 * One fixed length for whatever it replaces, so the text doesn't tell how long a secret is.
 */
const MASK = '••••••••'

/** An automation as its file has it, with its secrets hidden. */
export function toRawText(automation: AutomationListItem, hasLabels: boolean): string {
  const { event, matcher, conditions, cron, timezone, permissionMode, labels, enabled } = automation
  const shown = {
    event,
    matcher,
    conditions,
    cron,
    timezone,
    permissionMode,
    labels: hasLabels ? labels : undefined,
    enabled,
    actions: automation.actions.map(hideSecrets),
  }
  return JSON.stringify(shown, null, 2)
}

/**
 * Builds a new action and leaves the one in the list untouched. The masked parts are spread after
 * `...action` because the later keys win; the other way round the plain values would come back. A
 * basic login keeps its other fields and loses just the password.
 */
function hideSecrets(action: ShownAction): ShownAction {
  if (action.type !== 'webhook') return action
  const { auth, headers } = action
  // A templated header value stays readable, even under a secret name.
  const hide = (value: string) => (isTemplatedValue(value) ? value : MASK)
  return {
    ...action,
    ...(auth && {
      auth: auth.type === 'basic' ? { ...auth, password: MASK } : { ...auth, token: MASK },
    }),
    ...(headers && {
      headers: Object.fromEntries(
        Object.entries(headers).map(([name, value]) => [name, isSecretName(name) ? hide(value) : value]),
      ),
    }),
  }
}
