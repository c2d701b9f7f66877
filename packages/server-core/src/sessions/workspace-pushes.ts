import type { ThemeOverrides } from '@lumet/shared/config/appearance/themes'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { SessionContext } from './session-context'

// What clients are told beside the events of single sessions.

type Context = Pick<SessionContext, 'eventSink'>

function pushToWorkspace(context: Context, channel: string, workspaceId: string, ...args: unknown[]): void {
  context.eventSink?.(channel, { to: 'workspace', workspaceId }, workspaceId, ...args)
}

function pushToAll(context: Context, channel: string, ...args: unknown[]): void {
  context.eventSink?.(channel, { to: 'all' }, ...args)
}

/** Sessions came or went, or their order changed. */
export function pushSessionListChanged(context: Context, workspaceId: string): void {
  pushToWorkspace(context, RPC_CHANNELS.sessions.LIST_CHANGED, workspaceId)
}

export function pushListRefreshState(context: Context, workspaceId: string, isRefreshing: boolean): void {
  pushToWorkspace(context, RPC_CHANNELS.sessions.LIST_REFRESH_STATE_CHANGED, workspaceId, isRefreshing)
}

/** Whenever the read or archive state of a session changes, and when sessions come or go. */
export function pushUnreadSummary(context: Pick<SessionContext, 'eventSink' | 'hooks' | 'operations'>): void {
  pushToAll(context, RPC_CHANNELS.sessions.UNREAD_SUMMARY_CHANGED, context.operations.getUnreadSummary())
  refreshBadge(context)
}

/** The count on the app's icon. */
export function refreshBadge({ hooks, operations }: Pick<SessionContext, 'hooks' | 'operations'>): void {
  hooks.updateBadgeCount(operations.getUnreadSummary().totalUnreadSessions)
}

export function pushSourcesChanged(context: Context, workspaceId: string, sources: LoadedSource[]): void {
  pushToWorkspace(context, RPC_CHANNELS.sources.CHANGED, workspaceId, sources)
}

export function pushSkillsChanged(context: Context, workspaceId: string, skills: LoadedSkill[]): void {
  pushToWorkspace(context, RPC_CHANNELS.skills.CHANGED, workspaceId, skills)
}

export function pushStatusesChanged(context: Context, workspaceId: string): void {
  pushToWorkspace(context, RPC_CHANNELS.statuses.CHANGED, workspaceId)
}

export function pushLabelsChanged(context: Context, workspaceId: string): void {
  pushToWorkspace(context, RPC_CHANNELS.labels.CHANGED, workspaceId)
}

export function pushAutomationsChanged(context: Context, workspaceId: string): void {
  pushToWorkspace(context, RPC_CHANNELS.automations.CHANGED, workspaceId)
}

export function pushLlmConnectionsChanged(context: Context): void {
  pushToAll(context, RPC_CHANNELS.llmConnections.CHANGED)
}

export function pushAppThemeChanged(context: Context, theme: ThemeOverrides | null): void {
  pushToAll(context, RPC_CHANNELS.theme.APP_CHANGED, theme)
}

export function pushDefaultPermissionsChanged(context: Context): void {
  pushToAll(context, RPC_CHANNELS.permissions.DEFAULTS_CHANGED)
}
