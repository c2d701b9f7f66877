import type {
  AutomationCondition,
  PromptAction,
  WebhookAction,
} from '@lumet/shared/automations/automations-schema'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'

export type ShownAction = PromptAction | WebhookAction

/** An automation as lists and pages show it. */
export interface AutomationListItem {
  id: string
  /** An id that the file doesn't have is of no use to the server. */
  hasStoredId: boolean
  event: string
  /** Its place among those of its event, as the file has them. */
  matcherIndex: number
  name: string
  enabled: boolean
  /** Why the server can't run it, as after a typing error in the file. */
  problem?: string
  matcher?: string
  cron?: string
  timezone?: string
  permissionMode?: PermissionMode
  labels?: string[]
  conditions?: AutomationCondition[]
  actions: ShownAction[]
  lastExecutedAt?: number
}
