/*
 * Carries out routes that do something rather than name a view. `runActionRoute` picks the work by
 * the route's name; most of it is one call to the server, and missing parameters make it do
 * nothing. A new session is the larger case: it either fills the draft of the new chat, or creates
 * the session, sets its name, status and label, shows it and sends the message. What is to be seen
 * afterwards goes through the given `show`, so the caller decides on the panel.
 */
import type { ContentBadge } from '@lumet/core/text-elements'
import { parsePermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import { NEW_SESSION_DRAFT_ID, newSessionDraftAtom } from '@/atoms/page-cells'
import { updateSessionMetaAtom } from '@/atoms/session-writes'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { requireShownServer } from '@/operations/leave-server'
import type { Root } from '@/operations/root'
import { handleSendMessage } from '@/operations/send-message'
import { createSessionActions } from '@/operations/session-actions'
import { buildRouteFromNavigationState } from './navigation-state'
import type { SessionFilter } from './navigation-types'
import type { ParsedRoute } from './parse-route'
import type { ViewRoute } from './compound-route'

/** Shows a view as it is, in the focused panel or beside it. */
export type ShowRoute = (route: ViewRoute) => void

export async function runActionRoute(root: Root, route: ParsedRoute, show: ShowRoute): Promise<void> {
  const { api, store } = root
  const { name, id, params } = route
  const workspaceId = store.get(windowWorkspaceIdAtom)
  // Before the window has a workspace, an action is dropped without a word.
  if (!workspaceId) return
  // Each other name passes this check before its case runs, unknown ones too.
  if (name !== 'new-session' && name !== 'copy') requireShownServer(root)
  switch (name) {
    case 'new-session':
      return openNewSession(root, workspaceId, params, show)
    case 'rename-session':
      if (id && params.name) await api.sessionCommand(id, { type: 'rename', name: params.name })
      return
    case 'delete-session':
      if (id) await api.deleteSession(id)
      return
    case 'flag-session':
      if (id) await api.sessionCommand(id, { type: 'flag' })
      return
    case 'unflag-session':
      if (id) await api.sessionCommand(id, { type: 'unflag' })
      return
    case 'oauth':
      if (id) await api.performOAuth({ sourceSlug: id })
      return
    case 'delete-source':
      if (id) await api.deleteSource(workspaceId, id)
      return
    case 'set-mode': {
      const mode = parsePermissionMode(params.mode)
      // A mode that cannot be read is reported and changes nothing; a missing one is passed over
      // silently.
      if (!mode && params.mode) console.warn('[Navigation] Invalid permission mode:', params.mode)
      if (id && mode) await api.sessionCommand(id, { type: 'setPermissionMode', mode })
      return
    }
    case 'copy':
      if (params.text) await navigator.clipboard.writeText(params.text)
      return
    default:
      console.warn('[Navigation] Unknown action:', name)
  }
}

/** Sends the first message at once when told to. Otherwise the session begins with the user's own first message. */
async function openNewSession(
  root: Root,
  workspaceId: string,
  params: Record<string, string>,
  show: ShowRoute,
): Promise<void> {
  const { api, drafts, store } = root
  const { input, send, status, label, name } = params
  const createOptions = readCreateOptions(params)
  const badges = parseBadges(params.badges)
  const filter = chooseFilter(status, label)
  // Without an id the list alone is shown, which is the new chat.
  const showSession = (sessionId?: string) =>
    show(
      buildRouteFromNavigationState({
        navigator: 'sessions',
        filter,
        details: sessionId ? { type: 'session', sessionId } : null,
      }),
    )

  // Only the exact text 'true' sends. An empty input cannot be sent and takes this way too.
  if (!input || send !== 'true') {
    const fields = [input, name, status, label, params.mode, params.workdir, params.model]
    // Compared with undefined, so an empty parameter counts as given. A route without any leaves
    // the options and badges of an earlier draft in place.
    const isGiven = [...fields, params.systemPrompt, params.badges].some((field) => field !== undefined)
    if (isGiven) {
      // What the user has written there stays, behind the given text, whose badges keep their places.
      const written = drafts.getText(NEW_SESSION_DRAFT_ID)
      // An empty input is the start of every text and so changes nothing. Blank parts are left out
      // of the join, which keeps an empty draft from adding two line breaks.
      if (input !== undefined && !written.startsWith(input)) {
        drafts.setText(NEW_SESSION_DRAFT_ID, [input, written].filter((text) => text.trim()).join('\n\n'))
      }
      store.set(newSessionDraftAtom, { createOptions, badges })
    }
    return showSession()
  }

  // From here each step waits for the one before. If one fails, those after it do not run: the
  // session then exists, but is not shown and gets no message.
  const session = await createSessionActions(root).onCreateSession(workspaceId, createOptions)
  if (name) await api.sessionCommand(session.id, { type: 'rename', name })
  if (status) {
    // The store is told before the server, so the page need not wait for the answer. The label
    // below goes the same way.
    store.set(updateSessionMetaAtom, session.id, { sessionStatus: status })
    await api.sessionCommand(session.id, { type: 'setSessionStatus', state: status })
  }
  if (label) {
    store.set(updateSessionMetaAtom, session.id, { labels: [label] })
    await api.sessionCommand(session.id, { type: 'setLabels', labels: [label] })
  }
  showSession(session.id)
  // Not awaited: the action is done once the session is shown, while the message is still on its
  // way.
  void handleSendMessage(root, session.id, input, [], undefined, badges)
}

/**
 * Missing and empty parameters are left out altogether instead of being passed as undefined or ''.
 * An unreadable mode is left out as well.
 */
function readCreateOptions(params: Record<string, string>): CreateSessionOptions {
  const { input, name, mode, workdir, model, systemPrompt, status, label } = params
  const permissionMode = parsePermissionMode(mode)
  // The name goes before the message: with name 'May' and input 'Ask about sales' the hint is
  // 'May'.
  const slugHint = name || input
  return {
    ...(name && { name }),
    ...(slugHint && { slugHint }),
    ...(permissionMode && { permissionMode }),
    ...(workdir && { workingDirectory: workdir }),
    ...(model && { model }),
    ...(systemPrompt && { systemPromptPreset: systemPrompt }),
    ...(status && { sessionStatus: status }),
    ...(label && { labels: [label] }),
  }
}

/**
 * A status wins over a label. With both, the session gets both, but the list beside it is filtered
 * by status.
 */
function chooseFilter(status?: string, label?: string): SessionFilter {
  if (status) return { kind: 'state', stateId: status }
  return label ? { kind: 'label', labelId: label } : { kind: 'allSessions' }
}

/**
 * Broken badges are reported and dropped, so that the chat still opens with its text.
 */
function parseBadges(text?: string): ContentBadge[] | undefined {
  if (!text) return undefined
  try {
    return JSON.parse(text) as ContentBadge[]
  } catch (error) {
    console.warn('[Navigation] Failed to parse badges param:', error)
    return undefined
  }
}
