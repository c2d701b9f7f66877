import type { ThemeOverrides } from '@lumet/shared/config/appearance/themes'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { Push } from '@lumet/shared/protocol/contract'
import { APP_SETTINGS } from '@lumet/shared/protocol/contracts/app-settings'
import { AUTOMATIONS } from '@lumet/shared/protocol/contracts/automations'
import { ENGINE_SETTINGS } from '@lumet/shared/protocol/contracts/engine-settings'
import { KNOWLEDGE_BASE } from '@lumet/shared/protocol/contracts/knowledge-base'
import { LABELS } from '@lumet/shared/protocol/contracts/labels'
import { LLM_CONNECTIONS } from '@lumet/shared/protocol/contracts/llm-connections'
import { PERMISSIONS } from '@lumet/shared/protocol/contracts/permissions'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import { SKILLS } from '@lumet/shared/protocol/contracts/skills'
import { SOURCES } from '@lumet/shared/protocol/contracts/sources'
import { STATUSES } from '@lumet/shared/protocol/contracts/statuses'
import { THEMES } from '@lumet/shared/protocol/contracts/themes'
import { WORKSPACES } from '@lumet/shared/protocol/contracts/workspaces'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { toPageSource } from '@lumet/shared/sources/page-source'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { SessionContext } from './session-context'

// What clients are told beside the events of single sessions.

type Context = Pick<SessionContext, 'eventSink'>

/** Every such push names its workspace first. */
function pushToWorkspace<Args extends [workspaceId: string, ...unknown[]]>(
  context: Context,
  push: Push<Args>,
  ...args: NoInfer<Args>
): void {
  context.eventSink?.(push, { to: 'workspace', workspaceId: args[0] }, ...args)
}

function pushToAll<Args extends unknown[]>(context: Context, push: Push<Args>, ...args: NoInfer<Args>): void {
  context.eventSink?.(push, { to: 'all' }, ...args)
}

/**
 * Sessions came or went, or their order changed. Windows of other workspaces list them too; those hear of it only when
 * what they read before was without most names.
 */
export function pushSessionListChanged(
  context: Context,
  workspaceId: string,
  isFirstWithNames: boolean,
): void {
  const push = isFirstWithNames ? pushToAll : pushToWorkspace
  push(context, SESSIONS.onSessionsChanged, workspaceId)
}

export function pushListRefreshState(context: Context, workspaceId: string, isRefreshing: boolean): void {
  pushToWorkspace(context, SESSIONS.onSessionListRefreshStateChanged, workspaceId, isRefreshing)
}

/** Whenever the read or archive state of a session changes, and when sessions come or go. */
export function pushUnreadSummary(context: Pick<SessionContext, 'eventSink' | 'hooks' | 'operations'>): void {
  pushToAll(context, SESSIONS.onUnreadSummaryChanged, context.operations.getUnreadSummary())
  refreshBadge(context)
}

/** The count on the app's icon. */
export function refreshBadge({ hooks, operations }: Pick<SessionContext, 'hooks' | 'operations'>): void {
  hooks.updateBadgeCount(operations.getUnreadSummary().totalUnreadSessions)
}

export function pushSourcesChanged(context: Context, workspaceId: string, sources: LoadedSource[]): void {
  pushToWorkspace(context, SOURCES.onSourcesChanged, workspaceId, sources.map(toPageSource))
}

export function pushSkillsChanged(context: Context, workspaceId: string, skills: LoadedSkill[]): void {
  pushToWorkspace(context, SKILLS.onSkillsChanged, workspaceId, skills)
}

export function pushStatusesChanged(context: Context, workspaceId: string): void {
  pushToWorkspace(context, STATUSES.onStatusesChanged, workspaceId)
}

export function pushLabelsChanged(context: Context, workspaceId: string): void {
  pushToWorkspace(context, LABELS.onLabelsChanged, workspaceId)
}

export function pushAutomationsChanged(context: Context, workspaceId: string): void {
  pushToWorkspace(context, AUTOMATIONS.onAutomationsChanged, workspaceId)
}

export function pushAutomationRan(context: Context, workspaceId: string): void {
  pushToWorkspace(context, AUTOMATIONS.onAutomationRan, workspaceId)
}

/** Some came or went, or their order changed. */
export function pushWorkspacesChanged(context: Context): void {
  pushToAll(context, WORKSPACES.onWorkspacesChanged)
}

export function pushLlmConnectionsChanged(context: Context): void {
  pushToAll(context, LLM_CONNECTIONS.onLlmConnectionsChanged)
}

/** An agent notes there what it learns of the user. */
export function pushPreferencesChanged(context: Context): void {
  pushToAll(context, APP_SETTINGS.onPreferencesChanged)
}

/** An agent has changed a knowledge base. */
export function pushKnowledgeChanged(context: Context): void {
  pushToAll(context, KNOWLEDGE_BASE.onTavrelKbChanged)
}

export function pushAppThemeChanged(context: Context, theme: ThemeOverrides | null): void {
  pushToAll(context, THEMES.onAppThemeChange, theme)
}

export function pushDefaultPermissionsChanged(context: Context): void {
  pushToAll(context, PERMISSIONS.onDefaultPermissionsChanged)
}

/** Also windows that hold no session must show what their agents may do. */
export function pushPermissionModeChanged(context: Context, mode: PermissionMode): void {
  pushToAll(context, ENGINE_SETTINGS.onGlobalPermissionModeChanged, mode)
}
