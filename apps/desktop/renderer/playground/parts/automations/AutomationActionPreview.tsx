/*
 * Lists actions with the icon of their type and a text of at most two lines. A webhook shows its
 * method and address, with the shared default where it names no method; other types show their
 * prompt.
 */
import { DEFAULT_WEBHOOK_METHOD } from '@lumet/shared/automations/history/history-entry'
import type { ShownAction } from '@/lib/automations/automation-item'
import { ActionTypeIcon } from '@/components/automations/ActionTypeIcon'

/** What an automation does, a line for each action. */
export function AutomationActionPreview({ actions }: { actions: ShownAction[] }) {
  // Keys are positions, so a reordered list reuses its rows in place.
  return (
    <ul className="flex flex-col gap-1.5 text-sm">
      {actions.map((action, i) => (
        <li key={i} className="flex gap-2">
          <span className="flex h-5 items-center">
            <ActionTypeIcon type={action.type} />
          </span>
          <span className="line-clamp-2 min-w-0 wrap-anywhere">
            {action.type === 'webhook'
              ? `${action.method ?? DEFAULT_WEBHOOK_METHOD} ${action.url}`
              : action.prompt}
          </span>
        </li>
      ))}
    </ul>
  )
}
