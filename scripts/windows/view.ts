import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { automationsAtom } from '@/atoms/automations'
import { labelsAtom, sessionStatusesAtom, sourcesAtom } from '@/atoms/page-cells'
import type { SessionMeta } from '@/atoms/session-meta'
import { ensureSessionMessagesLoadedAtom } from '@/atoms/session-messages'
import { readSessionOptions } from '@/atoms/session-options'
import { loadedSessionsAtom, sessionAtomFamily, workspaceSessionsAtom } from '@/atoms/sessions'
import {
  globalPermissionModeAtom,
  llmConnectionsAtom,
  pendingPermissionsAtom,
  sessionListLoadingAtom,
  sessionLoadErrorAtom,
  sessionOptionsAtom,
  windowWorkspaceIdAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import { getWorkspaceSessionMetas } from '@/atoms/workspace-sessions'
import { orderSessions } from '@/navigation/session-groups'
import type { View } from './differences'
import type { Page } from './page'

const LISTED = [
  ...['name', 'isArchived', 'isFlagged', 'labels', 'sessionStatus', 'hasUnread', 'isProcessing', 'hidden'],
  ...['isAsyncOperationOngoing', 'dataSourceId', 'sharedUrl'],
] as (keyof SessionMeta)[]
const LISTED_ELSEWHERE = ['name', 'isArchived', 'isFlagged', 'hasUnread', 'isProcessing'] as const
const OPENED = [
  ...LISTED,
  ...[
    'model',
    'llmConnection',
    'workingDirectory',
    'enabledSourceSlugs',
    'currentStatus',
    'isRegeneratingTitle',
  ],
] as (keyof Session)[]
const SAID = [
  ...['role', 'content', 'isQueued', 'isPending', 'isStreaming', 'isIntermediate', 'toolName', 'toolStatus'],
  ...['toolResult', 'isError', 'errorCode', 'authStatus', 'annotations'],
] as (keyof Message)[]

const BLANK = [
  ...[undefined, 'null', 'false', '""', '[]', '"todo"', '"orvan-code"'],
  // These stand for the result of a call that was cut off: the engine words it in its own way.
  ...['"Waiting for the user."', '"Plan submitted for review"'],
  ...['"Error occurred"', '"Interrupted"', '"Tool result was not recorded."'],
]

/** No entry and an empty one look the same, and so do no status or connection and the first. A chat's folder has two names. */
function describe<Record extends object>(record: Record, fields: readonly (keyof Record)[]): string {
  const shown = fields.flatMap((field) => {
    const text = JSON.stringify(record[field]) as string | undefined
    return BLANK.includes(text) ? [] : [`${String(field)}: ${text}`]
  })
  return shown.join(', ').replace(/\/sessions\/[^/]+\//g, '/sessions/…/')
}

/** Only the window that answered too late says so. */
const TOO_LATE = 'The plan has another answer already'

/** Without notes: the engine's transcript has some of its own. Errors and calls have other ids there. */
function nameMessages(messages: readonly Message[]): [string, Message][] {
  let errors = 0
  return messages.flatMap((message) => {
    const { id, role, content, toolUseId } = message
    if (['info', 'warning', 'status'].includes(role) || content.endsWith(TOO_LATE)) return []
    return [[role === 'error' ? `error ${++errors}` : (toolUseId ?? id), message]]
  })
}

/**
 * All that the window would show on a click, or only the chats that it holds. At a start of the server chats take their
 * engine's ids: who compares over one wants them from the beginning.
 */
export async function readView({ root }: Page, opensAll: boolean, usesEngineIds = false): Promise<View> {
  const { drafts, store } = root
  const shownId = store.get(windowWorkspaceIdAtom)
  const states = store.get(workspaceSessionsAtom)
  const list = getWorkspaceSessionMetas(states, shownId)
  const asked = store.get(pendingPermissionsAtom)
  const view: View = new Map()
  const nameOf = ({ id, sdkSessionId }: SessionMeta) => (usesEngineIds && sdkSessionId) || id
  const set = (place: string, value: unknown) => view.set(place, JSON.stringify(value) ?? 'nothing')

  set(
    'workspaces',
    store.get(workspacesAtom).map(({ id }) => id),
  )
  set(
    'statuses',
    store.get(sessionStatusesAtom).map(({ id }) => id),
  )
  set(
    'labels',
    store.get(labelsAtom).map(({ id }) => id),
  )
  set(
    'sources',
    store
      .get(sourcesAtom)
      .map(({ config }) => config.slug)
      .sort(),
  )
  set(
    'automations',
    store.get(automationsAtom).map(({ name, enabled }) => [name, enabled]),
  )
  set(
    'connections',
    store.get(llmConnectionsAtom).map(({ slug, defaultModel }) => [slug, defaultModel]),
  )
  set('mode', store.get(globalPermissionModeAtom))
  set('error', store.get(sessionLoadErrorAtom))
  set('isLoading', store.get(sessionListLoadingAtom))
  set('asked', list.flatMap(({ id }) => (asked.get(id) ?? []).map(({ requestId }) => requestId)).sort())
  set('order', orderSessions(list, 'date').map(nameOf))
  set('listed twice', list.length - new Set(list.map(({ id }) => id)).size)
  for (const { id } of store.get(workspacesAtom)) {
    // Only the list of the window's own workspace follows each change.
    const fields = id === shownId ? LISTED : LISTED_ELSEWHERE
    for (const meta of getWorkspaceSessionMetas(states, id))
      view.set(
        `list/${nameOf(meta)}`,
        describe(meta, fields) + (meta.lastMessageRole === 'plan' ? ', plan' : ''),
      )
  }
  for (const meta of list) {
    const { id } = meta
    const place = `chat/${nameOf(meta)}`
    await drafts.hydrateDraftAttachments(id)
    set(`${place}/draft`, [drafts.getText(id), ...drafts.getAttachments(id).map((file) => file.name)])
    if (!opensAll && !store.get(loadedSessionsAtom).has(id)) continue
    await store
      .set(ensureSessionMessagesLoadedAtom, id)
      .catch((error) => set(`${place}/error`, String(error)))
    const chat = store.get(sessionAtomFamily(id))
    if (!chat) continue
    const options = readSessionOptions(
      store.get(sessionOptionsAtom).get(id),
      store.get(globalPermissionModeAtom),
    )
    view.set(place, describe(chat, OPENED))
    set(`${place}/options`, [options.permissionMode, options.thinkingLevel])
    const messages = nameMessages(chat.messages)
    set(
      `${place}/order`,
      // What waits is shown at the end.
      messages.filter(([, { isQueued }]) => !isQueued).map(([name]) => name),
    )
    for (const [name, message] of messages) {
      const files = message.attachments?.length ?? 0
      const said = message.role === 'tool' ? { ...message, content: '' } : message
      view.set(`${place}/${name}`, `${describe(said, SAID)}, ${files} files`)
    }
  }
  return view
}
