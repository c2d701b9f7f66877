/*
 * Serves what a client needs to list, edit, try and replay a workspace's automations. Edits go
 * through one helper that finds the matcher in the file as it stands now, changes the list in
 * place and then notifies the session manager, which runs the automations. Tests go to the module
 * for trials, while replays send the webhooks of a stored automation from here. History is read
 * from its own store, and the session ids in it are brought up to date on the way out.
 */
import type { AutomationMatcher } from '@lumet/shared/automations/automations-schema'
import {
  changeAutomationsFile,
  loadAutomations,
  readAutomationsFile,
} from '@lumet/shared/automations/automations-file'
import { createWebhookHistoryEntry } from '@lumet/shared/automations/history/history-entry'
import {
  appendAutomationHistoryEntry,
  readAutomationHistory,
  readLastExecuted,
} from '@lumet/shared/automations/history/history-store'
import { findMatcherById, generateShortId } from '@lumet/shared/automations/matcher-ids'
import { isWebhook } from '@lumet/shared/automations/webhooks/webhook-handler'
import { executeWebhookRequest } from '@lumet/shared/automations/webhooks/webhook-request'
import {
  getWorkspaceByNameOrId,
  getWorkspaceOrThrow,
} from '@lumet/shared/config/workspaces/workspace-registry'
import { AUTOMATIONS } from '@lumet/shared/protocol/contracts/automations'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { realpathSync } from 'node:fs'
import { basename } from 'node:path'
import type { HandlerDeps } from '../handler-deps'
import { makeOnce } from '../../transport/make-once'
import { registerHandlers } from '../register-handlers'
import { testAutomation } from './automation-tests'

/** Shows, changes and tries a workspace's automations. They run by themselves, in the session manager. */
export function registerAutomationsHandlers(server: RpcServer, { sessionManager }: HandlerDeps): void {
  const changeMatcher = (
    workspaceId: string,
    event: string,
    index: number,
    id: string | undefined,
    change: (matchers: AutomationMatcher[], index: number) => void,
  ): void => {
    const { rootPath } = getWorkspaceOrThrow(workspaceId)
    changeAutomationsFile(rootPath, ({ automations = {} }) => {
      const lists = automations as Record<string, AutomationMatcher[]>
      // An id beats the place, since the list may have changed after the caller saw it. With [a,
      // copy, b], a call for place 1 with id b still hits b at place 2. Without an id the place is
      // trusted as given.
      const place = id ? findMatcherById(lists, id) : { event, index }
      // The event name comes from the caller. A name such as constructor would otherwise find
      // something inherited from Object instead of a list.
      const matchers = place && Object.hasOwn(lists, place.event) ? lists[place.event] : undefined
      // Covers an unknown id, an unknown event, a place outside the list and a damaged null entry.
      // It throws before the change is applied.
      if (!place || !matchers?.[place.index]) {
        throw new Error(`Invalid automation reference: ${event}[${index}]`)
      }
      change(matchers, place.index)
      // An event without matchers leaves no empty list in the file.
      if (matchers.length === 0) delete lists[place.event]
    })
    // The automations that run follow at once.
    sessionManager.notifyConfigFileChange(rootPath, 'automations.json')
  }

  registerHandlers(server, AUTOMATIONS, {
    getAutomations: (_ctx, workspaceId) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      // An unknown workspace gives null here, whereas the editing calls throw.
      return workspace ? readAutomationsFile(workspace.rootPath) : null
    },
    testAutomation: makeOnce((_ctx, request) => testAutomation(sessionManager, request)),
    setAutomationEnabled: (_ctx, workspaceId, event, index, enabled, id) =>
      changeMatcher(workspaceId, event, index, id, (matchers, at) => {
        // A missing field means switched on, so only false is ever stored.
        if (enabled) delete matchers[at]!.enabled
        else matchers[at]!.enabled = false
      }),
    duplicateAutomation: makeOnce((_ctx, workspaceId, event, index, id) =>
      changeMatcher(workspaceId, event, index, id, (matchers, at) => {
        // A deep copy, so the two matchers share no actions or conditions.
        const copy = structuredClone(matchers[at]!)
        const name = copy.name ? `${copy.name} Copy` : 'Untitled Copy'
        // The new id and name come after the spread and replace the copied ones; a shared id would
        // make lookups ambiguous.
        matchers.splice(at + 1, 0, { ...copy, id: generateShortId(), name })
      }),
    ),
    deleteAutomation: (_ctx, workspaceId, event, index, id) =>
      changeMatcher(workspaceId, event, index, id, (matchers, at) => matchers.splice(at, 1)),
    getAutomationHistory: (_ctx, workspaceId, automationId, limit) => {
      const { rootPath } = getWorkspaceOrThrow(workspaceId)
      return readAutomationHistory(rootPath, automationId, limit).map(({ sessionId, ...run }) => {
        // Runs without a session and runs whose session is gone both lose the field, so the client
        // gets no link that leads nowhere.
        const currentId = sessionId && findCurrentSessionId(rootPath, sessionId)
        return currentId ? { ...run, sessionId: currentId } : run
      })
    },
    getAutomationLastExecuted: (_ctx, workspaceId) =>
      readLastExecuted(getWorkspaceOrThrow(workspaceId).rootPath),
    replayAutomation: async (_ctx, workspaceId, automationId) => {
      const { rootPath } = getWorkspaceOrThrow(workspaceId)
      const { automations } = loadAutomations(rootPath).config
      const place = findMatcherById(automations, automationId)
      if (!place) throw new Error('Automation not found')
      const webhooks = automations[place.event]![place.index]!.actions.filter(isWebhook)
      if (webhooks.length === 0) throw new Error('No webhook actions to replay')
      // Sent at the same time. The results keep the order of the webhooks, which is why the loop
      // below may pair them by index.
      const results = await Promise.all(webhooks.map((action) => executeWebhookRequest(action)))
      for (const [index, result] of results.entries()) {
        // What the receiver answered stays out of the history; the caller still gets it in the
        // results.
        const outcome = { ...result, responseBody: undefined }
        const entry = createWebhookHistoryEntry(automationId, webhooks[index]!, outcome)
        appendAutomationHistoryEntry(rootPath, entry)
      }
      // The contract asks for a duration, so a result without a measured one counts as 0.
      return { results: results.map((result) => ({ ...result, duration: result.durationMs ?? 0 })) }
    },
  })
}

/** After its first turn a session takes another id, and its old folder leads to the new one. */
function findCurrentSessionId(workspaceRoot: string, sessionId: string): string | undefined {
  try {
    // Follows the link from the old folder and takes the name of the folder it ends at. For a
    // session that kept its id this is the same id. A missing folder throws.
    return basename(realpathSync(getSessionPath(workspaceRoot, sessionId)))
  } catch {
    // It was deleted.
    return undefined
  }
}
