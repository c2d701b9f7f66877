/*
 * Maps one command of a client onto one operation of the session manager and hands back whatever
 * that gives. Commands are told apart by their type; most cases just pass the fields on, while a
 * few first check a value, ask who is calling or use the platform. The checks throw, and because
 * the function is async, the caller sees this as a rejected promise. A new command needs its own
 * case, or it ends in the error at the bottom.
 */
import type { SessionCommand } from '@lumet/shared/protocol/session-commands'
import { checkThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import { isText, isTextList } from '@lumet/shared/utils/field-checks'
import type { HandlerDeps } from '../handler-deps'
import { requireOwnWindow } from '../require-own-window'
import { findWritersTimeZone } from './writers-time-zone'

/** Carries out a "sessions:command" and gives its result. */
export async function runSessionCommand(
  deps: HandlerDeps,
  caller: RequestContext,
  id: string,
  command: SessionCommand | undefined,
): Promise<unknown> {
  const { sessionManager: sessions, platform } = deps
  const { logger } = platform
  // The command may be missing altogether; its type is then undefined and the default case refuses
  // it.
  switch (command?.type) {
    case 'flag':
      return sessions.flagSession(id)
    case 'unflag':
      return sessions.unflagSession(id)
    case 'archive':
      return sessions.archiveSession(id)
    case 'unarchive':
      return sessions.unarchiveSession(id)
    case 'rename':
      // The check runs while the arguments are built, so a name that is no text is refused before
      // the session is touched. The same holds for the other cases that use these checks.
      return sessions.renameSession(id, requireText(command.name))
    case 'setSessionStatus':
      return sessions.setSessionStatus(id, requireText(command.state))
    case 'markRead':
      return sessions.markSessionRead(id)
    case 'markUnread':
      return sessions.markSessionUnread(id)
    case 'setActiveViewing':
      // The client id comes from the request's context and not from the command, so a client can't
      // name another one as the viewer.
      return sessions.setActiveViewingSession(id, command.workspaceId, caller.clientId)

    case 'setPermissionMode':
      return sessions.setSessionPermissionMode(id, command.mode)
    case 'setThinkingLevel':
      // Throws for an unknown level such as 'think', which keeps it from being stored with the
      // session.
      checkThinkingLevel(command.level)
      return sessions.setSessionThinkingLevel(id, command.level)
    case 'updateWorkingDirectory':
      return sessions.updateWorkingDirectory(id, requireText(command.dir))
    case 'setSources':
      return sessions.setSessionSources(id, requireTexts(command.sourceSlugs))
    case 'setLabels':
      return sessions.setSessionLabels(id, requireTexts(command.labels))
    case 'setConnection':
      logger.info(`IPC: setConnection received for session ${id}, connection: ${command.connectionSlug}`)
      return sessions.setSessionConnection(id, command.connectionSlug)

    case 'showInFinder': {
      // Its result is not used, so it can refuse only by throwing. It has to come before the
      // folder is shown, as that acts on the computer where the platform runs.
      requireOwnWindow(caller, deps)
      const folder = sessions.getSessionPath(id)
      // Does nothing when the session has no folder or the platform has no way to show one; the
      // caller gets the same undefined in each case.
      if (folder) platform.showItemInFolder?.(folder)
      return undefined
    }
    case 'copyPath': {
      const path = sessions.getSessionPath(id)
      // A session without a folder is an ordinary answer here, not an error.
      return path ? { success: true, path } : { success: false }
    }
    case 'shareToViewer':
      return sessions.shareToViewer(id)
    case 'updateShare':
      return sessions.updateShare(id)
    case 'revokeShare':
      return sessions.revokeShare(id)
    case 'refreshTitle':
      logger.info(`IPC: refreshTitle received for session ${id}`)
      return sessions.refreshTitle(id)

    case 'getOrvanPermissionSettings':
      logger.info(`IPC: getOrvanPermissionSettings received for session ${id}`)
      return sessions.getSessionPermissionSettings(id)
    case 'setOrvanPermissionRules':
      logger.info(`IPC: setOrvanPermissionRules received for session ${id}`)
      return sessions.setSessionPermissionRules(id, command.scope, command.ruleType, command.rules)
    case 'getOrvanCoreSettings':
      return sessions.getSessionOrvanCoreSettings(id)
    case 'setOrvanCoreSetting':
      return sessions.setSessionOrvanCoreSetting(id, command.scope, command.key, command.value)
    case 'setOrvanMcpServer':
      return sessions.setSessionOrvanMcpServer(id, command.scope, command.name, command.server)
    case 'removeOrvanMcpServer':
      return sessions.removeSessionOrvanMcpServer(id, command.scope, command.name)
    case 'setOrvanHook':
      return sessions.setSessionOrvanHook(id, command.scope, command.event, command.index, command.hook)
    case 'removeOrvanHook':
      return sessions.removeSessionOrvanHook(id, command.scope, command.event, command.index)
    case 'setOrvanExtensionSetting': {
      const { extensionId, settingKey, scope, value } = command
      return sessions.setSessionOrvanExtensionSetting(id, extensionId, settingKey, scope, value)
    }
    case 'refreshAvailableCommands':
      logger.info(`IPC: refreshAvailableCommands received for session ${id}`)
      // Passes the whole command on, unlike the other cases, which pick out single fields.
      return sessions.refreshAvailableCommands(id, command)

    case 'setPendingPlanExecution':
      // The plan is stored along with the client that asked, again taken from the request's
      // context.
      return sessions.setPendingPlanExecution(
        id,
        command.planPath,
        command.draftInputSnapshot,
        caller.clientId,
        command.planId,
      )
    case 'markCompactionComplete':
      return sessions.markCompactionComplete(id)
    case 'markPendingPlanExecutionDispatched':
      return sessions.markPendingPlanExecutionDispatched(id)
    case 'clearPendingPlanExecution':
      return sessions.clearPendingPlanExecution(id)

    case 'retryMessage':
      return sessions.retryMessage(id, command.messageId)
    case 'updateMessageContent': {
      const { messageId, content, textElements } = command
      // The zone in the command is only a proposal, as the caller matters too: with Asia/Tokyo in
      // the preferences and UTC in the command, the app's own window gets Asia/Tokyo and another
      // client gets UTC.
      const timeZone = findWritersTimeZone(deps, caller, command.timeZone)
      return sessions.updateMessageContent(id, messageId, content, textElements, timeZone)
    }
    case 'addAnnotation':
      return sessions.addMessageAnnotation(id, command.messageId, command.annotation)
    case 'removeAnnotation':
      return sessions.removeMessageAnnotation(id, command.messageId, command.annotationId)
    case 'updateAnnotation':
      return sessions.updateMessageAnnotation(id, command.messageId, command.annotationId, command.patch)

    default:
      // Printing the command as JSON shows what came in: a missing one reads as "undefined", an
      // unknown one as `{"type":"nope"}`.
      throw new Error(`Unknown session command: ${JSON.stringify(command)}`)
  }
}

// What a client sends is stored and shown as it is, and no type checks it.
function requireText(value: unknown): string {
  if (!isText(value)) throw new Error(`Not a text: ${JSON.stringify(value)}`)
  return value
}

/**
 * One wrong item spoils the list: `[{}]` is refused as a whole with "Not a list of texts: [{}]",
 * and nothing is filtered out or converted.
 */
function requireTexts(value: unknown): string[] {
  if (!isTextList(value)) throw new Error(`Not a list of texts: ${JSON.stringify(value)}`)
  return value
}
