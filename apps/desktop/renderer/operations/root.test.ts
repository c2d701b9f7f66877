/*
 * Drives the operations of a window against a played server and looks at the store, the drafts and
 * the calls that result. Before a test, a fresh server object, store and root are made; starting
 * the root hands its callbacks to the server object, which keeps them in push, the tellOf
 * functions and two sets. A test then calls operations and plays events through those callbacks in
 * the order it is about. Where timing matters, it holds an answer back in a promise that it
 * settles itself, so something else can happen first. Some tests of the drafts build their own
 * SessionDrafts instead, to play several pages or servers.
 */
import type { LlmConnectionWithStatus } from '@lumet/shared/config/config-types'
import { type DraftAttachmentRef, type SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { DadudEvent, SessionEvent } from '@lumet/shared/protocol/session-events'
import type { PermissionModeState } from '@lumet/shared/protocol/session-requests'
import { i18n } from '@lumet/shared/i18n/setup'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { createStore } from 'jotai'
import { CONNECTION_LOST } from '@lumet/shared/protocol/connection-state'
import { CodedError } from '@lumet/shared/protocol/rpc-contracts'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { diagnosisSessionsAtom, keepDiagnosisAtom } from '@/atoms/diagnosis-sessions'
import { sessionSelection } from '@/atoms/entity-selection'
import {
  backgroundTasksAtomFamily,
  loadedSessionsAtom,
  sessionAtomFamily,
  sessionMetaMapAtom,
  workspaceSessionsAtom,
} from '@/atoms/sessions'
import { showMessagesAtom } from '@/atoms/shown-messages'
import {
  appStateAtom,
  globalPermissionModeAtom,
  unansweredModeAtom,
  llmConnectionsAtom,
  notificationsEnabledAtom,
  ownListAwaitedAtom,
  pendingPermissionsAtom,
  sessionListLoadingAtom,
  sessionLoadErrorAtom,
  sessionOptionsAtom,
  isBetweenServersAtom,
  serverVisitAtom,
  windowWorkspaceIdAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import { ensureSessionMessagesLoadedAtom } from '@/atoms/session-messages'
import { readSessionOptions } from '@/atoms/session-options'
import { addSessionAtom } from '@/atoms/session-writes'
import type { DesktopApi } from '../../transport/desktop-api'
import { NEW_SESSION_DRAFT_ID } from '@/atoms/page-cells'
import { buildPlanApprovalMessage } from '@/lib/composer/plan-approval-message'
import { selectAll } from '@/lib/multi-select'
import { dispatchPageEvent, onPageEvent } from '@/lib/page-events'
import { changeChatSettings } from './chat-settings'
import { chooseDataSource } from './choose-data-source'
import { createRoot, startRoot } from './create-root'
import { opensInBuiltInBrowser } from './open-url'
import { startNotifications } from './notifications'
import { handleRespondToPermission } from './pending-requests'
import { keepBegunForm } from '@/lib/storage/begun-forms'
import { handleSessionOptionsChange } from './permission-modes'
import { recoverAfterReconnect } from './recovery'
import type { Root, WindowView } from './root'
import { handleSendMessage } from './send-message'
import { createSessionActions } from './session-actions'
import { SessionDrafts } from './session-drafts'
import { loadSessionsFromServer } from './session-list'
import { checkStart, loadReadyState } from './start-up'
import { stopSession } from './stop-session'
import { consumePendingWorkspaceSwitchRoute, handleSelectWorkspace } from './switch-workspace'

/**
 * Builds an idle chat of workspace "w" without messages. The fields are spread last, so a test
 * names only what differs from that. A messageCount beside the empty messages plays a chat of
 * which just the list entry has been read.
 */
const session = (id: string, fields: Partial<Session> = {}): Session => ({
  id,
  workspaceId: 'w',
  workspaceName: 'W',
  workspaceRootPath: '/w',
  messages: [],
  isProcessing: false,
  ...fields,
})
/**
 * The content is the id unless given, so one short name is enough to tell messages apart. The
 * timestamp is the same for all that don't set one, so a test that depends on time has to pass its
 * own.
 */
const user = (id: string, fields: Partial<Message> = {}): Message => ({
  id,
  role: 'user',
  content: id,
  timestamp: 1,
  ...fields,
})
/**
 * Name, slug and path come from the id. With satisfies the fields are checked against Workspace
 * while the narrower type of the object is kept, and a remoteServer among the fields makes the
 * workspace one of another server.
 */
const workspace = (id: string, fields: Partial<Workspace> = {}) =>
  ({ id, name: id, slug: id, rootPath: `/${id}`, createdAt: 1, ...fields }) satisfies Workspace

/**
 * The variables from here on are filled anew by beforeEach. A test has to read them when it runs,
 * since a value taken while the tests are being declared would still be undefined.
 */
let root: Root
let api: ReturnType<typeof playServer>
/**
 * Filled when startRoot subscribes through onSessionEvent. Calling it plays an event from the
 * server, and whatever the handler does synchronously has been done by the next line, so many
 * tests look at the store without waiting.
 */
let push: (event: SessionEvent) => void
let tellOfWorkspaces: () => void
let tellOfReading: (workspaceId: string, isRefreshing: boolean) => void
let tellOfMode: (mode: PermissionMode) => void
/**
 * Its size also tells whether some operation is waiting for the line: a waiting one adds a
 * listener and has to take it away again. Tests compare the size with the one they noted before.
 */
const connectionListeners = new Set<(state: { status: string }) => void>()
/**
 * beforeEach doesn't set this back, and new listeners are told it at once. A test that cuts the
 * line therefore has to end with "connected", or the next one would start with a line that is cut.
 */
let lineStatus = 'connected'
/**
 * The loop variable is lineStatus itself, so a listener that subscribes while being told already
 * hears the current state, and the last one stays. The set is copied for each state because a
 * listener may remove itself when called, and others may be added.
 */
const tellOfConnection = (...states: string[]) => {
  for (lineStatus of states) for (const listener of [...connectionListeners]) listener({ status: lineStatus })
}
/**
 * Holds the callbacks for a line that is back. The flag they get says whether events were lost:
 * with false the server has told what was missed, with true the window has to read things anew.
 */
const reconnected = new Set<(isStale: boolean) => void>()
let stop: () => void
let selected: string | null
const showSession = vi.fn()
const showNewChat = vi.fn()

/** Answers nothing of interest unless a test says so. */
function playServer() {
  // A subscription that never reports anything. It still returns a function, since whoever
  // subscribes expects one with which to end it.
  const silent = () => () => {}
  // What tests replace or count is a vi.fn; plain functions stand where a fixed answer will do.
  // The parameters that are named but unused give the mocks their types, so that mock.calls and
  // later implementations can be typed.
  return {
    getSessions: vi.fn(async () => [] as Session[]),
    getSessionsForWorkspace: vi.fn(async (_id: string, _options?: object) => [] as Session[]),
    getSessionMessages: vi.fn(async (_id: string): Promise<Session | null> => null),
    getWorkspaces: vi.fn(async () => [workspace('w'), workspace('v')]),
    getWindowWorkspace: vi.fn(async () => 'w'),
    getSetupNeeds: vi.fn(async () => ({ isFullyConfigured: true })),
    getGlobalPermissionMode: vi.fn(async () => 'safe'),
    setGlobalPermissionMode: vi.fn(async () => ({ success: true })),
    getSessionPermissionModeState: vi.fn(async (): Promise<PermissionModeState | null> => null),
    getTransportConnectionState: vi.fn(async () => ({ mode: 'local', status: 'connected' })),
    // Says for every workspace that its server is not elsewhere. Tests about a far server express
    // that through the remoteServer of a workspace instead.
    isServerElsewhere: () => false,
    getAllDrafts: vi.fn(async () => ({})),
    getDraft: vi.fn(async (_id: string): Promise<SessionDraft | null> => null),
    setDraft: vi.fn(
      async (_id: string, _draft: SessionDraft): Promise<DraftAttachmentRef[] | undefined> => undefined,
    ),
    switchWorkspace: vi.fn(async (_id: string) => null),
    sessionCommand: vi.fn(async () => {}),
    storeAttachment: vi.fn((): Promise<unknown> => Promise.reject(new Error('Full'))),
    sendMessage: vi.fn(async (..._args: unknown[]) => ({ started: true })),
    respondToPermission: vi.fn(async () => false),
    createSession: vi.fn(async (_id: string) => session('new')),
    deleteSession: vi.fn(async () => {}),
    showDeleteSessionConfirmation: vi.fn(async () => false),
    getAutomations: async () => null,
    getAutomationLastExecuted: async () => ({}),
    isChannelAvailable: () => false,
    onAutomationsChanged: silent,
    onAutomationRan: silent,
    onOrvanSettingsChanged: silent,
    onUnreadSummaryChanged: silent,
    // A set rather than a single variable, because several parts may subscribe. Ending a
    // subscription takes out just its own callback, so stop leaves nothing behind for the next
    // test.
    onReconnected: (callback: (isStale: boolean) => void) => {
      reconnected.add(callback)
      return () => reconnected.delete(callback)
    },
    listLlmConnectionsWithStatus: vi.fn(async () => [] as LlmConnectionWithStatus[]),
    refreshLlmConnectionModels: vi.fn(async () => ({ success: true })),
    onStorageProblem: silent,
    takeStorageProblems: async () => [],
    // Keeps just the latest callback. A second subscriber would silently replace the first, so
    // this will do only as long as one handler per window listens. The same holds for the
    // workspaces, the reading state and the session events below.
    onGlobalPermissionModeChanged: (callback: typeof tellOfMode) => {
      tellOfMode = callback
      return () => {}
    },
    onLlmConnectionsChanged: silent,
    onSessionsChanged: silent,
    onSessionsChangedElsewhere: silent,
    onTavrelDataSourcesChanged: silent,
    onTavrelKbChanged: silent,
    onWorkspacesChanged: (callback: typeof tellOfWorkspaces) => {
      tellOfWorkspaces = callback
      return () => {}
    },
    // Tells the current state at once and not just the next change. An operation that starts to
    // wait after the line has come back would otherwise wait for a change that has already
    // happened.
    onTransportConnectionStateChanged: (callback: (state: { status: string }) => void) => {
      connectionListeners.add(callback)
      callback({ status: lineStatus })
      return () => connectionListeners.delete(callback)
    },
    getMessagingBindings: vi.fn(async () => []),
    onMessagingBindingChanged: silent,
    onSessionListRefreshStateChanged: (callback: typeof tellOfReading) => {
      tellOfReading = callback
      return () => {}
    },
    onSessionEvent: (callback: typeof push) => {
      push = callback
      return () => {}
    },
  }
}

/**
 * What the store holds of a chat, including one that is not in the list. For a chat that isn't
 * held the value is null.
 */
const held = (id: string) => root.store.get(sessionAtomFamily(id))
/**
 * Looks only for an entry in the list's map. A hidden chat has an entry as well, so a test that
 * means what the user sees has to check the hidden flag, too.
 */
const isListed = (id: string) => root.store.get(sessionMetaMapAtom).has(id)

/**
 * Stands in for localStorage.removeItem and so collects the keys that are removed when a chat
 * loses its id or is deleted.
 */
const forgotten = vi.fn()

beforeEach(async () => {
  // Page events need a target that can dispatch and be listened to, and a plain EventTarget is
  // enough for that. Nothing here draws a page, so what else a browser's window has is absent
  // unless a test adds it.
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('sessionStorage', {})
  vi.stubGlobal('localStorage', { removeItem: forgotten })
  // The family belongs to its module and outlives the store of a test, so its atoms are taken out
  // by hand. The ids are copied first because removing changes the collection that is being walked
  // through.
  for (const id of [...sessionAtomFamily.getParams()]) sessionAtomFamily.remove(id)
  api = playServer()
  selected = null
  const view: WindowView = {
    getSelectedSessionId: () => selected,
    isAtChats: () => true,
    // Follows a chat to its new id if it is the selected one and leaves another selection alone.
    // When the chat was deleted the new id is null, and then nothing is selected.
    replaceSession: (id, newId) => (selected = selected === id ? newId : selected),
    showSession,
    showNewChat,
  }
  // The order counts: the root is made, window.desktopApi is set, and only then is the root
  // started. Starting it subscribes, which fills push and the tellOf functions, and checkStart
  // then asks for the workspace, the mode and so on.
  root = createRoot(createStore(), api as unknown as DesktopApi, view)
  // Some operations fall back on window.desktopApi when they are handed no api, as revealPath does
  // with its default parameter. They have to meet the same played server as the root.
  Object.assign(window, { desktopApi: api })
  stop = startRoot(root)
  await checkStart(root)
  root.store.set(workspacesAtom, await api.getWorkspaces())
})

// The subscriptions end first, while the clock and the globals that the test used are still in
// place. The other way round, their clean-up would meet a window or timers that are not those it
// began with.
afterEach(() => {
  stop()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a window starts with what the server says, and shows the known sessions before all of them', async () => {
  expect(root.store.get(appStateAtom)).toBe('ready')
  expect(root.store.get(globalPermissionModeAtom)).toBe('safe')
  // The empty function is there only for the type. The promise runs its executor at once, so
  // answer is the real resolve function before anything can call it. The same pattern is used
  // below wherever a test decides when the server answers.
  let answer = (_sessions: Session[]) => {}
  api.getSessions.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  api.getSessionsForWorkspace.mockResolvedValue([session('known')])
  // Not awaited, because the full list is still held back. Meanwhile the list of the workspace has
  // answered, so "known" is there while the loading flag is still true.
  const load = loadSessionsFromServer(root)
  await vi.waitFor(() => expect(isListed('known')).toBe(true))
  expect(root.store.get(sessionListLoadingAtom)).toBe(true)
  answer([session('known'), session('found', { thinkingLevel: 'high' })])
  await load
  expect(isListed('found')).toBe(true)
  // Only a chat with a setting of its own gets an entry. "found" has a thinking level, while
  // "known" has nothing that differs and is left out, so readers have to cope with an absent
  // entry.
  expect([...root.store.get(sessionOptionsAtom).keys()]).toEqual(['found'])

  api.getSessions.mockRejectedValue(new Error('Broken'))
  // The loading flag has to go down after a failure as well, or the list would look as if it were
  // being read for good. The message of the error becomes the text that is shown.
  await loadSessionsFromServer(root)
  expect(root.store.get(sessionLoadErrorAtom)).toBe('Broken')
  expect(root.store.get(sessionListLoadingAtom)).toBe(false)

  // Out of reach, a server may have chats all the same.
  api.getTransportConnectionState.mockResolvedValueOnce({ mode: 'remote', status: 'reconnecting' })
  // getSessions still rejects here, but the line is reconnecting. So the failure is not reported
  // as an error, and the list counts as awaited rather than as empty.
  await loadSessionsFromServer(root)
  expect([root.store.get(sessionLoadErrorAtom), root.store.get(ownListAwaitedAtom)]).toEqual([null, true])

  // The line was cut meanwhile, though the server tells all that was missed.
  api.getSessions.mockResolvedValue([session('back')])
  // The flag false means that no event was lost, and that alone would be no reason to read the
  // list. It is read all the same, since the last attempt to read it failed, and the error is then
  // cleared.
  for (const tell of reconnected) tell(false)
  await vi.waitFor(() => expect(isListed('back')).toBe(true))
  expect(root.store.get(sessionLoadErrorAtom)).toBe(null)
})

test('a list that is still empty says so only once the server has read all chats', async () => {
  // The server says that it is still reading before the window asks for the list. The empty answer
  // that follows is therefore provisional, and stays so until the reading is reported to be over.
  tellOfReading('w', true)
  await loadSessionsFromServer(root)
  const isAwaited = () => root.store.get(ownListAwaitedAtom)
  expect(isAwaited()).toBe(true)
  tellOfReading('w', false)
  expect(isAwaited()).toBe(false)
  // Once the list has been known to be complete, a later reading doesn't turn it back into an
  // awaited one. Otherwise an empty list would flicker whenever the server looks again.
  tellOfReading('w', true)
  expect(isAwaited()).toBe(false)
})

test('requests wait in their order, each once, until they are answered or the turn ends', async () => {
  // The session "s" was never added, so the request is the first that the window hears of it.
  const ask = (requestId: string): SessionEvent =>
    ({
      type: 'permission_request',
      sessionId: 's',
      request: { requestId, toolName: 'Bash', description: '', type: 'bash' },
    }) satisfies DadudEvent
  const waiting = () =>
    root.store
      .get(pendingPermissionsAtom)
      .get('s')
      ?.map(({ requestId }) => requestId)
  // Four events, three requests: the second "a" is the same request told again, and it neither
  // doubles the entry nor moves it behind "b". A request alone also doesn't put the chat into the
  // list.
  for (const id of ['a', 'b', 'a', 'c']) push(ask(id))
  expect(waiting()).toEqual(['a', 'b', 'c'])
  expect(isListed('s')).toBe(false)
  // The played server answers false, which means that the answer was not the one that counted. The
  // request goes all the same, since it is settled either way, and "a" and "c" keep their order.
  await handleRespondToPermission(root, 's', 'b', true, false)
  expect(waiting()).toEqual(['a', 'c'])
  push({ type: 'permission_answered', sessionId: 's', requestId: 'a' })
  expect(waiting()).toEqual(['c'])
  push({ type: 'complete', sessionId: 's' })
  // Undefined and not an empty array: the entry of the chat is taken out of the map when the turn
  // ends.
  expect(waiting()).toBeUndefined()
})

test('what was typed into a question is in the composer once somebody else has answered it', async () => {
  const typed = () => root.drafts.getText('s')
  const answer = async (requestId: string, isTaken: boolean) => {
    keepBegunForm(requestId, [{ selected: [], other: requestId }])
    // The event that the request is answered comes before the reply to the call, and it is the
    // same whoever has answered. Only the reply tells whether this window's answer was taken, so
    // the typed text must not be moved to the composer on the event alone while the call is open.
    api.respondToPermission.mockImplementationOnce(async () => {
      push({ type: 'permission_answered', sessionId: 's', requestId })
      return isTaken
    })
    await handleRespondToPermission(root, 's', requestId, true, false)
  }
  await answer('taken', true)
  expect(typed()).toBe('')
  await answer('late', false)
  expect(typed()).toBe('late')
  // A form of two questions that nobody in this window has sent. Just the free text is carried
  // over: "Blue" was a choice and is left out, so "late" and "half" stand in the composer with an
  // empty line between them.
  keepBegunForm('half', [
    { selected: ['Blue'], other: '' },
    { selected: [], other: 'half' },
  ])
  push({ type: 'permission_answered', sessionId: 's', requestId: 'half' })
  expect(typed()).toBe('late\n\nhalf')
  // Or has stopped the turn.
  const ask = (requestId: string) => {
    const request = { requestId, toolName: 'Ask', description: '', type: 'question' }
    push({ type: 'permission_request', sessionId: 's', request } as SessionEvent)
    keepBegunForm(requestId, [{ selected: [], other: requestId }])
  }
  ask('stopped')
  push({ type: 'complete', sessionId: 's' })
  expect(typed()).toBe('late\n\nhalf\n\nstopped')
  // Or the server was started again, and tells only what still waits.
  for (const id of ['missed', 'open']) ask(id)
  selected = 's'
  // The server comes back and tells "open" once more while the messages are read, but not
  // "missed". What is not told again has been settled, so only the text of "missed" goes into the
  // composer, and the form of "open" remains for its request.
  api.getSessions.mockResolvedValue([session('s')])
  api.getSessionMessages.mockImplementation(async () => {
    ask('open')
    return session('s')
  })
  await recoverAfterReconnect(root, true)
  expect(typed()).toBe('late\n\nhalf\n\nstopped\n\nmissed')
})

test("an automation's chat shows its own mode, in a list and when it begins", async () => {
  const modeOf = (id: string) => root.store.get(sessionOptionsAtom).get(id)?.permissionMode
  // The mode comes with the record of the session and not in an event of its own. It has to be
  // taken over on both ways by which a record arrives: in the list, and when a chat that has just
  // begun is read.
  const ownMode = { ownPermissionMode: 'ask' } as const
  api.getSessions.mockResolvedValue([session('listed', ownMode)])
  await loadSessionsFromServer(root)
  expect(modeOf('listed')).toBe('ask')
  api.getSessionMessages.mockImplementation(async (id) => session(id, ownMode))
  // The event has nothing but the id. The window then reads the record through getSessionMessages,
  // which is why the mode can only be waited for.
  push({ type: 'session_created', sessionId: 'begun' })
  await vi.waitFor(() => expect(modeOf('begun')).toBe('ask'))
})

test('a chat goes on under a new id, and a deleted one stays gone', async () => {
  const messages = [user('m')]
  api.getSessionMessages.mockImplementation(async (id) => session(id, { messages }))
  push({ type: 'session_created', sessionId: 'old' })
  await vi.waitFor(() => expect(held('old')?.messages).toEqual(messages))
  selected = 'old'
  // From here to the diagnosis, the test fills what is kept under the id of a chat: the draft, a
  // background task, the diagnosis and the selection. Whatever else is one day kept by id has to
  // move along in the same way.
  root.drafts.setText('old', 'typed')
  const task = { taskId: 'k', toolUseId: 'u', intent: 'Count' }
  push({ type: 'task_backgrounded', ...task, sessionId: 'old' })
  root.store.set(keepDiagnosisAtom, 'source', 'old')
  root.store.set(addSessionAtom, session('later'))
  root.store.set(sessionSelection.stateAtom, selectAll(['later', 'old']))
  push({ type: 'session_id_changed', previousId: 'old', sessionId: 'new' })
  // The new id takes the place of the old one, in the selection as in the list. "later" was added
  // last and stands first, and the renamed chat stays behind it rather than moving up as a new one
  // would.
  expect([...root.store.get(sessionSelection.stateAtom).selectedIds]).toEqual(['later', 'new'])
  expect(root.store.get(workspaceSessionsAtom).get('w')?.sessionOrder.slice(0, 2)).toEqual(['later', 'new'])
  expect(root.store.get(backgroundTasksAtomFamily('new'))).toMatchObject([{ id: 'k' }])
  expect(root.store.get(diagnosisSessionsAtom).get('source')).toBe('new')
  // Text that arrives under the new id joins the messages that were loaded under the old one. The
  // message "m" would be gone if the chat had been begun anew instead of moved.
  push({ type: 'text_delta', delta: 'More', sessionId: 'new' })
  expect(held('new')?.messages).toMatchObject([{ id: 'm' }, { content: 'More' }])
  expect([selected, root.drafts.getText('new'), isListed('old')]).toEqual(['new', 'typed', false])

  push({ type: 'session_deleted', sessionId: 'new' })
  // A late event of a turn that was still running. An event for an unknown id normally makes the
  // window read the chat, so the ids that are gone have to be remembered, or the deleted chat
  // would come back.
  push({ type: 'complete', sessionId: 'new' })
  expect([selected, isListed('new')]).toEqual([null, false])
  // What localStorage held for the chat goes with its id: once when "old" is given up, once when
  // "new" is deleted. The order of the calls is part of what is checked.
  expect(forgotten.mock.calls.flat()).toEqual(
    ['old', 'new'].map((id) => `lumet-session-files-expanded:${id}`),
  )
  // Somebody else did that, while the user was writing there.
  expect([NEW_SESSION_DRAFT_ID, 'new'].map(root.drafts.getText)).toEqual(['typed', ''])
})

test('what comes back to a chat finds it, also when the user was typing as it took its new id', () => {
  root.store.set(addSessionAtom, session('old'))
  // The file carries its content as base64, as something pasted does, so it can be compared whole
  // without reading anything from the disk.
  const file = { type: 'image', path: 'p.png', name: 'p.png', mimeType: 'image/png', size: 3, base64: 'AAAA' }
  push({ type: 'session_id_changed', previousId: 'old', sessionId: 'new' })
  // Its composer stands under the old one until it is drawn anew.
  root.drafts.setText('old', 'And this!')
  // Counts only the events that bring attachments, since one that restores text alone is not what
  // this test is about.
  const told: string[] = []
  const stopListening = onPageEvent('lumet:restore-input', ({ sessionId, attachments }) => {
    if (attachments.length > 0) told.push(sessionId)
  })
  root.drafts.add('old', '', [file as FileAttachment])
  stopListening()
  // Both ids are told: a composer that has been drawn anew listens under "new", one that still
  // stands listens under "old". Each compares the id with its own, so one event would leave one of
  // them without the file.
  expect(told).toEqual(['new', 'old'])
  for (const id of told) {
    expect([root.drafts.getText(id), root.drafts.getAttachments(id)]).toEqual(['And this!', [file]])
  }

  push({ type: 'session_created', sessionId: 'old' })
  // "old" now belongs to a chat of its own. From here on what is written under it must no longer
  // be led to "new", or two chats would share one draft.
  root.drafts.setText('old', 'Another chat')
  // getText is passed to map without its object, here and in many tests below. It therefore has to
  // work without a receiver, and has to ignore the index that map hands over as a second argument.
  expect(['old', 'new'].map(root.drafts.getText)).toEqual(['Another chat', 'And this!'])
})

test('a message that is taken while its chat gets a new id is no draft there', async () => {
  // Drafts are saved after a pause, so the clock is played. Without that the test would have to
  // wait for real, and could not rename the chat for certain before the save.
  vi.useFakeTimers()
  root.store.set(addSessionAtom, session('old'))
  await handleSendMessage(root, 'old', 'Hello')
  // The server has moved what it had before the draft is emptied there.
  push({ type: 'session_id_changed', previousId: 'old', sessionId: 'new' })
  await vi.advanceTimersByTimeAsync(1000)
  // The emptied draft is written under the new id. Written under the old one, it would leave the
  // text "Hello" at the server, where it would turn up as a draft of a message that has long been
  // sent.
  expect(api.setDraft).toHaveBeenCalledWith('new', { text: '' })
})

test('a chat that was only listed shows all it has, also when it took another id and went on', async () => {
  // Three messages are announced and none is there, so the chat is known only from the list.
  api.getSessions.mockResolvedValue([session('old', { messageCount: 3 })])
  await loadSessionsFromServer(root)
  push({ type: 'session_id_changed', previousId: 'old', sessionId: 'new' })
  // The event adds one message to a chat whose others were not read. Having a message must not
  // make it count as loaded, and the change of id must not either, or the first two would never be
  // fetched.
  push({ type: 'user_message', sessionId: 'new', message: user('c'), status: 'accepted' })
  api.getSessionMessages.mockResolvedValue(session('new', { messages: [user('a'), user('b'), user('c')] }))
  await root.store.set(ensureSessionMessagesLoadedAtom, 'new')
  // Three and not four: "c" was there from the event and comes again with the record, and it is
  // the same message by its id.
  expect(held('new')?.messages).toHaveLength(3)
})

test('a chat and its agent are told which file is not sent, and why', async () => {
  root.store.set(addSessionAtom, session('s'))
  const file = { type: 'text', path: 'a.csv', name: 'a.csv', mimeType: 'text/csv', size: 1, text: 'a' }
  const say = vi.spyOn(i18n, 't')
  // Only the first file is stored. For the second the mock falls back on its default, which
  // rejects with "Full", and that reason reaches both the user and the agent.
  api.storeAttachment.mockResolvedValueOnce({ ...file, id: 'b', name: 'b.csv', storedPath: '/b.csv' })
  await handleSendMessage(root, 's', 'See', [{ ...file, name: 'b.csv' }, file] as FileAttachment[])
  expect(say).toHaveBeenCalledWith('chat.attachmentsNotSent', { total: 1, names: 'a.csv (Full)' })
  // The keys are positions in the list of arguments: 2 holds the attachments and 4 the options.
  // The message goes out with the file that was stored, and names the other one.
  expect(api.sendMessage.mock.lastCall).toMatchObject({
    2: [{ name: 'b.csv' }],
    4: { missingFiles: ['a.csv (Full)'] },
  })
})

test('a message shows at once, waits behind a running turn, and comes back when it can’t be sent', async () => {
  const actions = createSessionActions(root)
  // The number of listeners before anything waits. Later it tells that the message has begun to
  // wait for the line, and at the end that it has left no listener behind.
  const listeners = connectionListeners.size
  Object.assign(api, { createSession: async () => session('s') })
  await actions.onCreateSession('w')
  // Not awaited, so that the state before the server's answer can be seen: the message shows as
  // pending at once.
  const sent = handleSendMessage(root, 's', '/compact it')
  await vi.waitFor(() => expect(held('s')?.messages).toMatchObject([{ isPending: true }]))
  await sent
  expect(held('s')?.isProcessing).toBe(true)
  // The id under which the message is shown goes along with the call. That lets what the server
  // tells of it be matched with the one on the screen, so it isn't shown twice.
  expect(api.sendMessage.mock.lastCall?.at(-1)).toMatchObject({
    optimisticMessageId: held('s')!.messages[0]!.id,
    textElements: [{ type: 'slash_command', placeholder: '/compact' }],
  })

  // Checked inside the call, because the failure that follows takes the message away again. The
  // first turn is still running here, so the second message is marked as queued behind it.
  api.sendMessage.mockImplementationOnce(async () => {
    expect(held('s')?.messages).toMatchObject([{}, { isQueued: true }])
    throw new Error('Offline')
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await handleSendMessage(root, 's', 'Next')
  // The failed message is replaced by an error, and its text is back in the composer. The chat
  // still counts as at work, since the first turn is not affected by it.
  expect(held('s')).toMatchObject({ isProcessing: true, messages: [{}, { role: 'error' }] })
  expect(root.drafts.getText('s')).toBe('Next')

  root.drafts.setText('s', '')
  tellOfConnection('reconnecting')
  const lost = new CodedError(CONNECTION_LOST, 'Connection lost')
  // The second time, the line is back before anybody has asked for its state.
  api.sendMessage.mockRejectedValueOnce(lost).mockRejectedValueOnce(lost)
  const cutOff = handleSendMessage(root, 's', 'Cut off')
  // A new listener shows that the first try has failed and that the message now waits for the
  // line. To report the line any sooner could miss the wait that this is about.
  await vi.waitFor(() => expect(connectionListeners.size).toBeGreaterThan(listeners))
  tellOfConnection('failed', 'connected')
  await cutOff
  // The last three calls are the first try and the two repeats. They are the same down to the
  // optimistic id, which is what allows a server that did get the first one to recognise the
  // others.
  const [before, ...again] = api.sendMessage.mock.calls.slice(-3)
  expect(again).toEqual([before, before])
  expect(connectionListeners.size).toBe(listeners)
  expect(root.drafts.getText('s')).toBe('')
  root.drafts.setText('s', 'Next')

  // The first attempt to stop is lost with the line, and it is made again. A stop that gave up
  // there would leave the agent at work although the user had stopped it.
  const cancelProcessing = vi.fn(async () => {}).mockRejectedValueOnce(lost)
  await stopSession(root.store, 's', { ...root.api, cancelProcessing })
  expect(cancelProcessing).toHaveBeenCalledTimes(2)
  // The ids of the user's messages as the window shows them. The last two go along with the stop,
  // so the server is told which messages were seen when it was asked for.
  const seen = held('s')!.messages.flatMap(({ id, role }) => (role === 'user' ? [id] : []))
  expect(cancelProcessing).toHaveBeenLastCalledWith('s', false, expect.any(Number), seen.slice(-2))

  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const file = { type: 'text', path: '/f', name: 'f', mimeType: 'text/plain', size: 1 } as const
  api.sendMessage.mockClear()
  // The played server refuses to store the file. Nothing is sent then, and the text is put behind
  // the draft that is already there instead of replacing it.
  await handleSendMessage(root, 's', 'With file', [file])
  expect(api.sendMessage).not.toHaveBeenCalled()
  expect(root.drafts.getText('s')).toBe('Next\n\nWith file')

  // The turn ends, and gives the session its last id, while a message behind it is on its way.
  root.drafts.setText('s', '')
  // The end of the turn and the change of id both arrive before the call fails. What the failure
  // does has to find the chat under "last", so an id that was noted when sending began is not
  // enough.
  api.sendMessage.mockImplementationOnce(async () => {
    push({ type: 'complete', sessionId: 's' })
    push({ type: 'session_id_changed', previousId: 's', sessionId: 'last' })
    throw new Error('Offline')
  })
  await handleSendMessage(root, 's', 'Too late')
  // Nothing runs any more: the turn behind which the message waited is over, and the message
  // itself didn't start one. A chat left as at work would wait for an end that can't come.
  expect(held('last')?.isProcessing).toBe(false)
  expect(root.drafts.getText('last')).toBe('Too late')
})

test('a message that waits for a line goes to its own server, or comes back, once its window is at another', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'far' }
  root.store.set(workspacesAtom, [workspace('w', { remoteServer }), workspace('v')])
  tellOfConnection('reconnecting')
  api.sendMessage.mockRejectedValue(new CodedError(CONNECTION_LOST, 'Connection lost'))
  root.store.set(addSessionAtom, session('s'))
  // Both are sent in one go, so the second waits behind the first and doesn't reach the server of
  // its own accord. That is why sendMessage is called just once in the end.
  const sent = ['Reaches it', 'Never does'].map((text) => handleSendMessage(root, 's', text))
  await vi.advanceTimersByTimeAsync(0)
  // The text is the fifth argument here: address, token, channel and session id come before it.
  // The very first call fails for whatever it carries, and calls with "Never does" fail each time.
  const invokeOnServer = vi.fn(async (...[, , , , text]: unknown[]) => {
    if (text === 'Never does' || invokeOnServer.mock.calls.length === 1) throw new Error('Away')
  })
  Object.assign(root.api, { invokeOnServer })
  await handleSelectWorkspace(root, 'v')
  tellOfConnection('connected')
  await vi.advanceTimersByTimeAsync(60_000)
  await Promise.all(sent)
  expect(api.sendMessage).toHaveBeenCalledOnce()
  // Other channels may be used on the same way, so the calls are filtered by theirs. The arguments
  // behind the channel are those of the first sendMessage, and the repeat is the same as the first
  // call.
  const [lost, again] = invokeOnServer.mock.calls.filter(
    ([, , channel]) => channel === 'sessions:sendMessage',
  )
  expect(lost).toEqual(['wss://far', 't', 'sessions:sendMessage', ...api.sendMessage.mock.lastCall!])
  expect(again).toEqual(lost)
  // The chat belongs to the workspace that was left and is not held here any more. The text that
  // could not be sent therefore stands in the new chat of the workspace that is shown.
  expect([root.drafts.getText(NEW_SESSION_DRAFT_ID), held('s')]).toEqual(['Never does', null])
})

test('a message that was stopped while its line was cut is not sent once its window has left', async () => {
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'far' }
  root.store.set(workspacesAtom, [workspace('w', { remoteServer }), workspace('v')])
  tellOfConnection('reconnecting')
  api.sendMessage.mockRejectedValue(new CodedError(CONNECTION_LOST, 'Connection lost'))
  root.store.set(addSessionAtom, session('s'))
  const invokeOnServer = vi.fn(async (..._args: unknown[]) => {})
  Object.assign(root.api, { invokeOnServer })
  const sent = handleSendMessage(root, 's', 'Delete all')
  await vi.waitFor(() => expect(api.sendMessage).toHaveBeenCalledOnce())
  // The user stops the chat while its message still waits. The message has to learn of it through
  // the page event, because its own call has already failed and there is nothing at the server to
  // cancel.
  dispatchPageEvent('lumet:session-stopped', { sessionId: 's' })
  await handleSelectWorkspace(root, 'v')
  tellOfConnection('connected')
  await sent
  // Other calls to the server that was left may still be made, so only the channel for messages is
  // looked at. The text is not lost: it goes into the draft of the new chat.
  expect(invokeOnServer.mock.calls.map(([, , channel]) => channel)).not.toContain('sessions:sendMessage')
  expect(root.drafts.getText(NEW_SESSION_DRAFT_ID)).toBe('Delete all')
})

test('a message whose answer is lost while its window goes there and back is sent, and not given back', async () => {
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'far' }
  root.store.set(workspacesAtom, [workspace('w', { remoteServer }), workspace('v')])
  root.store.set(addSessionAtom, session('s'))
  let lose = () => {}
  // The promise can only reject, and does so when the test calls lose. The error is a plain one
  // without the code for a lost connection, as it arises when the client of a server is given up.
  const answer = new Promise<never>((_, reject) => (lose = () => reject(new Error('Client destroyed'))))
  api.sendMessage.mockReturnValueOnce(answer)
  const sent = handleSendMessage(root, 's', 'Once')
  await vi.waitFor(() => expect(api.sendMessage).toHaveBeenCalledOnce())
  // By the time the answer is lost, the window is back where it was. Comparing the workspace then
  // with the workspace now would not show that it had been away in between.
  for (const id of ['v', 'w']) await handleSelectWorkspace(root, id)
  lose()
  await sent
  // The second call is the same as the first, so it bears the same optimistic id. The composer
  // stays empty, since the text would otherwise stand there beside the message that was sent.
  const [lost, again] = api.sendMessage.mock.calls
  expect([again, root.drafts.getText('s')]).toEqual([lost, ''])
})

test('a message that is sent on the way back from a server that hangs waits for its own', async () => {
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'far' }
  root.store.set(workspacesAtom, [workspace('w'), workspace('far', { remoteServer })])
  root.store.set(addSessionAtom, session('s'))
  // The far server doesn't answer with its list, so the switch to it can't come to its end by
  // itself. The next switch must not wait for that one to finish.
  api.getSessions.mockReturnValueOnce(new Promise(() => {}))
  const away = handleSelectWorkspace(root, 'far')
  await vi.waitFor(() => expect(api.getSessions).toHaveBeenCalled())
  let arrive = () => {}
  // Holds the way back open, so that the message is sent while the window still shows "w" but the
  // calls may go to the other server.
  api.switchWorkspace.mockReturnValueOnce(new Promise((resolve) => (arrive = () => resolve(null))))
  const back = handleSelectWorkspace(root, 'w')
  const sent = handleSendMessage(root, 's', 'For this one')
  // Once the switch has been asked for, the message could go out by mistake. That it doesn't is
  // checked before arrive is called, as it would not be seen afterwards.
  await vi.waitFor(() => expect(api.switchWorkspace).toHaveBeenLastCalledWith('w'))
  expect(api.sendMessage).not.toHaveBeenCalled()
  arrive()
  await Promise.all([away, back, sent])
  expect(api.sendMessage).toHaveBeenCalledOnce()
})

test('a message that the server has, though its answer was lost, leaves the composer with the cut', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('requestAnimationFrame', vi.fn())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  root.store.set(addSessionAtom, session('s'))
  root.drafts.setText('s', 'Typed')
  tellOfConnection('reconnecting')
  api.sendMessage.mockRejectedValue(new CodedError(CONNECTION_LOST, 'Connection lost'))
  // Both messages go into a line that stays cut. After five minutes of the played clock they have
  // been given up, and their texts stand behind what was typed, in the order in which they were
  // sent.
  const sent = ['Heard', 'Lost'].map((text) => handleSendMessage(root, 's', text))
  await vi.advanceTimersByTimeAsync(300_000)
  await Promise.all(sent)
  expect(root.drafts.getText('s')).toBe('Typed\n\nHeard\n\nLost')

  // The id of "Heard", taken from the options of its call. A record that has a message with this
  // id proves that the server got it, though its answer never came.
  const { optimisticMessageId } = api.sendMessage.mock.calls[0]!.at(-1) as { optimisticMessageId: string }
  tellOfConnection('connected')
  // The window looks at another server first, which doesn't know the chat.
  for (const known of [null, session('s', { messages: [user(optimisticMessageId)] })]) {
    // In the first round the server knows no such chat, which says nothing about the messages, so
    // nothing may be dropped. In the second the record has "Heard" but not "Lost".
    api.getSessionMessages.mockResolvedValue(known)
    reconnected.forEach((tell) => tell(false))
    await vi.advanceTimersByTimeAsync(1000)
  }
  // Only the text of the message that arrived is cut out, from between the others and with one of
  // its empty lines. What the user typed and what was really lost stay.
  expect(root.drafts.getText('s')).toBe('Typed\n\nLost')
})

test('a draft that reaches the server only after its chat was deleted goes, too', async () => {
  let arrive = () => {}
  // Holds the save open while the chat is forgotten. The server would store the large draft after
  // the deletion, when nobody asks for it any more.
  api.setDraft.mockReturnValueOnce(new Promise((resolve) => (arrive = () => resolve(undefined))))
  root.drafts.setText('s', 'Large')
  void root.drafts.flush()
  root.drafts.forget('s')
  // No emptying is sent while the save is still on its way, because the two could arrive in the
  // wrong order. It follows once the first has come back.
  expect(api.setDraft).toHaveBeenLastCalledWith('s', { text: 'Large' })
  arrive()
  await vi.waitFor(() => expect(api.setDraft).toHaveBeenLastCalledWith('s', { text: '' }))
})

test('what was typed into a question is kept when it is answered while the window is elsewhere', async () => {
  root.store.set(workspacesAtom, [workspace('w'), workspace('v')])
  root.store.set(addSessionAtom, session('s'))
  // Only "w" has the chat, so after the switch to "v" its questions belong to a chat that isn't on
  // show. They have to be remembered apart until the window is back.
  api.getSessionsForWorkspace.mockImplementation(async (id) => (id === 'w' ? [session('s')] : []))
  const requests = ['answered', 'open'].map((requestId) => {
    const request = { requestId, toolName: 'Ask', description: '', type: 'question' }
    keepBegunForm(requestId, [{ selected: [], other: requestId }])
    return { type: 'permission_request', sessionId: 's', request } as SessionEvent
  })
  requests.forEach(push)
  // Reading the chat makes the server tell what still waits, and that is "open" alone. "answered"
  // was therefore settled while the window was away, and its text belongs in the composer.
  api.getSessionMessages.mockImplementation(async () => {
    push(requests[1]!)
    return session('s')
  })
  await handleSelectWorkspace(root, 'v')
  await handleSelectWorkspace(root, 'w')
  // The questions that were left behind are dealt with only after the chat has been read. An empty
  // map is the sign for that, and looking at the draft sooner would find it empty.
  await vi.waitFor(() => expect(root.leftQuestions.size).toBe(0))
  expect(root.drafts.getText('s')).toBe('answered')
})

test('what was typed into a question of a chat that somebody deletes stands in a new one', () => {
  root.store.set(addSessionAtom, session('s'))
  // In a diagnosis, which selects no chat.
  onTestFinished(root.store.set(showMessagesAtom, 's'))
  const request = { requestId: 'r', toolName: 'Ask', description: '', type: 'question' }
  push({ type: 'permission_request', sessionId: 's', request } as SessionEvent)
  keepBegunForm('r', [{ selected: [], other: 'Typed' }])
  push({ type: 'session_deleted', sessionId: 's' })
  expect(root.drafts.getText(NEW_SESSION_DRAFT_ID)).toBe('Typed')
})

test('what was typed into a question of a first turn that ended while the line was cut is kept', () => {
  root.store.set(addSessionAtom, session('s'))
  const request = { requestId: 'r', toolName: 'Ask', description: '', type: 'question' }
  push({ type: 'permission_request', sessionId: 's', request } as SessionEvent)
  keepBegunForm('r', [{ selected: [], other: 'Typed' }])
  // No "complete" arrives here. The new id alone has to show that the turn with the question is
  // over, and the text goes to the chat under its new id.
  push({ type: 'session_id_changed', previousId: 's', sessionId: 'new' })
  expect(root.drafts.getText('new')).toBe('Typed')
})

test('a message whose chat was deleted while it waited for the line stands in a new one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  root.store.set(addSessionAtom, session('s'))
  // The chat is deleted while the call is open, and then the call fails. Giving the text back to
  // "s" would put it where nobody can open it, so it goes into the new chat.
  api.sendMessage.mockImplementationOnce(async () => {
    push({ type: 'session_deleted', sessionId: 's' })
    throw new Error('Session not found')
  })
  await handleSendMessage(root, 's', 'Too late')
  expect([root.drafts.getText('s'), root.drafts.getText(NEW_SESSION_DRAFT_ID)]).toEqual(['', 'Too late'])
})

test('a message whose picture is still being stored keeps its place, and outlives the page', async () => {
  await createSessionActions(
    Object.assign(root, { api: { ...api, createSession: async () => session('s') } }),
  ).onCreateSession('w')
  let store = () => {}
  const lost = new CodedError(CONNECTION_LOST, 'Connection lost')
  const record = { id: 'r', type: 'image', name: 'p.png', mimeType: 'image/png', size: 3, storedPath: '/p' }
  // The first try to store fails with the line, as arranged two lines further on. Later ones stay
  // open until store is called, which each of them sets to its own resolve function.
  const storeAttachment = vi.fn(() => new Promise((resolve) => (store = () => resolve(record))))
  Object.assign(root.api, { storeAttachment: storeAttachment.mockRejectedValueOnce(lost) })
  const file = { type: 'image', path: 'p.png', name: 'p.png', mimeType: 'image/png', size: 3, base64: 'AAAA' }
  const sent = [
    handleSendMessage(root, 's', 'First', [file as FileAttachment]),
    handleSendMessage(root, 's', 'Second'),
  ]
  // Both messages are shown in the order of sending although the picture isn't stored yet. The
  // second has no file, but it must not overtake the first.
  expect(held('s')?.messages).toMatchObject([
    { content: 'First', attachments: [{ name: 'p.png' }] },
    { content: 'Second' },
  ])
  root.drafts.setText('s', 'Typed')
  // The page could go at any moment now, and the messages with it. So the draft that is written
  // holds the two of them before the typed text, with the picture, while the composer of the
  // living page still shows "Typed" alone.
  root.drafts.leavePage()
  const stored = api.setDraft.mock.lastCall?.[1]
  expect(stored).toMatchObject({ text: 'First\n\nSecond\n\nTyped', attachments: [{ name: 'p.png' }] })
  expect(root.drafts.getText('s')).toBe('Typed')
  // Not even "Second" has been sent, though it has nothing to store. It waits for its turn behind
  // the first.
  expect(api.sendMessage).not.toHaveBeenCalled()
  // The line was cut, and is back.
  await vi.waitFor(() => expect(storeAttachment).toHaveBeenCalledTimes(2))
  store()
  await Promise.all(sent)
  expect(api.sendMessage.mock.calls.map(([, text]) => text)).toEqual(['First', 'Second'])
  // The attachment that was shown at first is replaced by the record of the stored file. When both
  // messages have arrived, the kept draft shrinks to what was typed.
  expect(held('s')?.messages[0]?.attachments).toEqual([record])
  expect(api.setDraft).toHaveBeenLastCalledWith('s', { text: 'Typed' })
})

test('an approval names its plan, and leaves only what was typed beside it when somebody was quicker', async () => {
  const plan: Message = { id: 'plan-1', role: 'plan', content: 'Draw it', timestamp: 1 }
  const approve = async (typed?: string) => {
    root.store.set(addSessionAtom, session('s', { messages: [plan] }))
    await handleSendMessage(root, 's', buildPlanApprovalMessage(i18n.t, typed))
    return api.sendMessage.mock.lastCall
  }
  // Two approvals of one plan, as two windows might send them, are the same call. The id is made
  // from the plan, "plan-1" giving "approval-plan-1", and not drawn anew for each message.
  const [one, other] = [await approve(), await approve()]
  expect(one).toEqual(other)
  expect(one).toMatchObject({ 4: { optimisticMessageId: 'approval-plan-1', planId: 'plan-1' } })
  // The server refuses because the plan was answered already. Only "Slowly" comes back: the words
  // of the approval itself would make no sense in the composer.
  api.sendMessage.mockRejectedValueOnce(new Error('The plan has another answer already'))
  expect(await approve('Slowly')).toMatchObject({ 4: { planId: 'plan-1' } })
  expect(root.drafts.getText('s')).toBe('Slowly')
})

test('a message whose picture is still on its way when the user stops the session starts no agent', async () => {
  root.store.set(addSessionAtom, session('s'))
  // Storing never comes to an end, so stopping has to break off the wait for it. If it didn't,
  // awaiting the message below would hang.
  Object.assign(root.api, { storeAttachment: () => new Promise(() => {}) })
  const file = { type: 'image', path: 'p.png', name: 'p.png', mimeType: 'image/png', size: 3, base64: 'AAAA' }
  const sent = handleSendMessage(root, 's', 'With picture', [file as FileAttachment])
  await stopSession(root.store, 's', { ...root.api, cancelProcessing: async () => {} })
  await sent
  expect(api.sendMessage).not.toHaveBeenCalled()
  // Nothing reached the server, so the message is taken out of the chat again and the chat is at
  // rest. The text returns to the composer.
  expect(held('s')).toMatchObject({ isProcessing: false, messages: [] })
  expect(root.drafts.getText('s')).toBe('With picture')
})

/** What outlives the page. */
function playWindow() {
  const kept: Record<string, SessionDraft> = {}
  return {
    kept,
    // Hands out a copy, as storage would. A page that changed the object it had loaded could
    // otherwise alter what is kept without saving it.
    load: async () => ({ ...kept }),
    takeLeft: async () => ({}),
    // Without a draft the entry is deleted rather than set to undefined, so that the keys of kept
    // show exactly what is still stored. The void drops the value of the expression, as saving has
    // none.
    save: (id: string, draft?: SessionDraft) => void (draft ? (kept[id] = draft) : delete kept[id]),
  }
}

test('what the server could not take before the page went, the next page gives to it', async () => {
  vi.useFakeTimers()
  const { kept, ...ofWindow } = playWindow()
  api.setDraft.mockReturnValue(new Promise(() => {}))
  const deleteSession = vi.fn(async () => {})
  // Two chats of the server: "s" already has the message "arrived", and "made" was created for a
  // first message that never got there, so it is empty.
  const sessions = [session('s', { messages: [user('arrived')] }), session('made')]
  const server = {
    ...api,
    readUserAttachment: async () => null,
    deleteSession,
    getSessionMessages: async (id: string) => sessions.find((each) => each.id === id) ?? null,
  }
  const before = new SessionDrafts(server, ofWindow)
  // Three messages are on their way when the page goes. The next page has to decide about each:
  // this one is in the record of its chat, the one after it is not.
  before.keepWhileLeaving('s', 'arrived', 'There already')
  before.keepWhileLeaving('s', 'lost', 'On its way')
  // A server that has started anew knows only the session.
  before.keepWhileLeaving(NEW_SESSION_DRAFT_ID, 'first', 'The first').noteSession('made')
  before.setText('s', 'Typed')
  // Saving to the server hangs, so what the window itself keeps is all that the next page has to
  // go on.
  before.leavePage()
  // As for another workspace, while all of them are still on their way.
  await before.load()
  // "made" is still empty here, but this page is alive and its first message may yet arrive.
  // Deleting the chat now would take it away from under that message.
  expect(deleteSession).not.toHaveBeenCalled()

  api.setDraft.mockReset()
  kept.far = { text: 'For a chat of another server' }
  const after = new SessionDrafts(server, ofWindow)
  await after.load()
  // "There already" is left out because its message arrived, and the two others are restored. In
  // "s" the message that was on its way stands before what was typed later.
  expect(['s', NEW_SESSION_DRAFT_ID].map(after.getText)).toEqual(['On its way\n\nTyped', 'The first'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(api.setDraft.mock.calls).toEqual([['s', { text: 'On its way\n\nTyped' }]])
  // What the server took is no longer kept by the window. The draft of the new chat belongs to no
  // session yet, and "far" is unknown to this server, so both stay in the window.
  expect(Object.keys(kept)).toEqual([NEW_SESSION_DRAFT_ID, 'far'])
  // Its chat was made, and would stay empty.
  expect(deleteSession.mock.calls).toEqual([['made']])
})

test('what is typed while the page still loads stands behind the kept draft', async () => {
  api.getAllDrafts.mockResolvedValue({ s: { text: 'A long text' } })
  // Typed before the stored drafts have been read. Loading must not overwrite it, nor may it hide
  // the stored text, so the two are joined with the older one first.
  root.drafts.setText('s', 'More')
  await root.drafts.load()
  expect(root.drafts.getText('s')).toBe('A long text\n\nMore')
  // Loading once more must not join them again. Without that the text would grow by one copy of
  // the stored draft each time.
  await root.drafts.load()
  expect(root.drafts.getText('s')).toBe('A long text\n\nMore')
})

test('a window waits for a server that is out of reach, and takes it for none that is new', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  api.getTransportConnectionState.mockResolvedValue({ mode: 'remote', status: 'failed' })
  api.getWindowWorkspace.mockRejectedValueOnce(new Error('Offline'))
  root.store.set(appStateAtom, 'loading')
  await checkStart(root)
  // The question for the workspace failed, but the line is down. So the window goes on loading
  // instead of taking the server for one that has yet to be set up, and asks again when the line
  // is back.
  expect(root.store.get(appStateAtom)).toBe('loading')
  tellOfConnection('connected')
  await vi.waitFor(() => expect(root.store.get(appStateAtom)).toBe('ready'))
})

test('a window opens although the engine hangs that knows the permission mode', async () => {
  vi.useFakeTimers()
  api.getGlobalPermissionMode.mockReturnValueOnce(new Promise(() => {}))
  root.store.set(appStateAtom, 'loading')
  void checkStart(root)
  // The mode is waited for, but not for longer than these five seconds. What is unknown by then
  // must not keep the window shut.
  await vi.advanceTimersByTimeAsync(5000)
  expect(root.store.get(appStateAtom)).toBe('ready')

  // Or can't read it now.
  api.getGlobalPermissionMode.mockRejectedValueOnce(new Error('Unreadable')).mockResolvedValue('allow-all')
  await checkStart(root)
  // A mode that can't be read counts as "safe", the strict one. Within two seconds it is asked for
  // again, and only the server's answer widens it to "allow-all".
  expect(root.store.get(globalPermissionModeAtom)).toBe('safe')
  await vi.advanceTimersByTimeAsync(2000)
  expect(root.store.get(globalPermissionModeAtom)).toBe('allow-all')
})

test('a window asks for all anew once a server is there that was out of reach when it moved there', async () => {
  const store = root.store
  store.set(appStateAtom, 'ready')
  // A line that was lost and is back.
  tellOfConnection('connecting', 'connected', 'failed', 'reconnecting', 'connected')
  expect(store.get(appStateAtom)).toBe('ready')
  const states: string[] = []
  const stopWatching = store.sub(appStateAtom, () => states.push(store.get(appStateAtom)))
  // Here the line fails after "connecting" without ever having been there. What the window asked
  // meanwhile came to nothing, so the first "connected" makes it load everything anew, whereas the
  // line above was there before it was lost.
  tellOfConnection('connecting', 'failed', 'reconnecting', 'failed', 'reconnecting', 'connected')
  await vi.waitFor(() => expect(states).toEqual(['loading', 'ready']))
  stopWatching()

  // Who goes back instead leaves behind what was held of that server.
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'w' }
  store.set(workspacesAtom, [workspace('w'), workspace('far', { remoteServer })])
  store.set(windowWorkspaceIdAtom, 'far')
  tellOfConnection('connecting', 'failed')
  // The line comes up while the switch back is still under way, and the switch takes a little
  // longer. serverVisitAtom has to end at 1 in spite of that, so going back counts as one change
  // of server.
  api.switchWorkspace.mockImplementationOnce(async () => {
    tellOfConnection('connected')
    await new Promise((resolve) => setTimeout(resolve, 20))
    return null
  })
  await handleSelectWorkspace(root, 'w')
  expect(store.get(serverVisitAtom)).toBe(1)
})

test('one mode for the whole app, but for what an automation started', async () => {
  const modeOf = (id: string) =>
    readSessionOptions(root.store.get(sessionOptionsAtom).get(id), root.store.get(globalPermissionModeAtom))
      .permissionMode
  const tell = (
    sessionId: string,
    permissionMode: 'ask' | 'safe' | 'allow-all',
    modeVersion: number,
    by = {},
  ) => push({ type: 'permission_mode_changed', sessionId, permissionMode, modeVersion, ...by })
  // The first event has version 5 and the second only 3, so "safe" is older and is ignored. The
  // chat "t" was not mentioned and shows "ask" as well, because the mode holds for the whole app.
  tell('s', 'ask', 5)
  tell('s', 'safe', 3)
  expect([modeOf('s'), modeOf('t')]).toEqual(['ask', 'ask'])
  // A chat that an automation started keeps its mode to itself. "allow-all" must not spread from
  // there to the chats of the user, nor does a choice made in "s" change it afterwards.
  tell('auto', 'allow-all', 1, { changedBy: 'automation' })
  expect([modeOf('auto'), modeOf('s')]).toEqual(['allow-all', 'ask'])
  handleSessionOptionsChange(root, 's', { permissionMode: 'safe' })
  expect([modeOf('auto'), modeOf('t')]).toEqual(['allow-all', 'safe'])
  handleSessionOptionsChange(root, 'auto', { permissionMode: 'ask' })
  tellOfMode('ask')
  await vi.waitFor(() => expect([modeOf('auto'), modeOf('t')]).toEqual(['ask', 'ask']))

  // What the server tells of an earlier choice doesn't replace a later one.
  const answers: (() => void)[] = []
  api.setGlobalPermissionMode.mockImplementation(
    () => new Promise((resolve) => answers.push(() => resolve({ success: true }))),
  )
  // Two choices follow each other, and neither has been answered. The server's word of "auto-edit"
  // belongs to the first of them, so the window goes on showing "allow-all".
  handleSessionOptionsChange(root, 's', { permissionMode: 'auto-edit' })
  handleSessionOptionsChange(root, 's', { permissionMode: 'allow-all' })
  tellOfMode('auto-edit')
  expect(modeOf('s')).toBe('allow-all')
  // This is neither of the two choices, so it came from elsewhere. It is held back while answers
  // are open and counts once both have arrived, since the server said it last.
  tellOfMode('safe')
  answers.forEach((answer) => answer())
  await vi.waitFor(() => expect(modeOf('s')).toBe('safe'))

  // A choice that fails leaves what held before, also when nobody can say what that is.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  api.setGlobalPermissionMode.mockRejectedValueOnce(new Error('Unreadable'))
  api.getGlobalPermissionMode.mockRejectedValueOnce(new Error('Unreadable'))
  // The choice is shown at once and taken back when the call fails. Asking for the true mode fails
  // as well, so the window falls back on "safe", which it knew before.
  handleSessionOptionsChange(root, 's', { permissionMode: 'ask' })
  expect(modeOf('s')).toBe('ask')
  await vi.waitFor(() => expect(modeOf('s')).toBe('safe'))

  // The server was started again, and another window has chosen a mode in that chat.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Version 7 is of the server's earlier run. After the restart the count begins again, and the
  // version 1 that is read then must win over it, so versions can't be compared across a lost
  // connection.
  tell('auto', 'ask', 7, { changedBy: 'automation' })
  api.getSessions.mockResolvedValue([session('auto')])
  api.getGlobalPermissionMode.mockResolvedValue('allow-all')
  const chosen = { permissionMode: 'allow-all', modeVersion: 1, changedBy: 'user' } as const
  api.getSessionPermissionModeState.mockResolvedValue(chosen)
  await recoverAfterReconnect(root, true)
  expect(modeOf('auto')).toBe('allow-all')
})

test('a stricter mode is not shown for long while nobody knows whether the server has it', async () => {
  const modeOf = (id: string) =>
    readSessionOptions(root.store.get(sessionOptionsAtom).get(id), root.store.get(globalPermissionModeAtom))
      .permissionMode
  const own = { permissionMode: 'allow-all', changedBy: 'automation' } as const
  push({ type: 'permission_mode_changed', sessionId: 'auto', ...own })
  tellOfMode('allow-all')
  vi.useFakeTimers()
  let answer = () => {}
  // Both calls hang on this one promise, so one answer settles them together.
  const answered = new Promise<{ success: true }>((resolve) => (answer = () => resolve({ success: true })))
  api.setGlobalPermissionMode.mockReturnValue(answered)
  api.sessionCommand.mockReturnValue(answered.then(() => {}))
  handleSessionOptionsChange(root, 's', { permissionMode: 'ask' })
  await vi.advanceTimersByTimeAsync(1000)
  handleSessionOptionsChange(root, 'auto', { permissionMode: 'safe' })
  // Looks twice, a second apart. The stricter choice has not been confirmed, so both chats show
  // the wider mode that may still be in force, while unansweredModeAtom holds what the user wants.
  for (const _moment of [0, 1]) {
    expect([modeOf('s'), modeOf('auto')]).toEqual(['allow-all', 'allow-all'])
    expect(root.store.get(unansweredModeAtom)).toBe('safe')
    await vi.advanceTimersByTimeAsync(1000)
  }
  // The server confirms with its own event and then with the answer to the calls. Only after that
  // do the chats show "safe", and nothing is left unanswered.
  tellOfMode('safe')
  answer()
  await vi.advanceTimersByTimeAsync(0)
  expect([modeOf('s'), modeOf('auto'), root.store.get(unansweredModeAtom)]).toEqual([
    'safe',
    'safe',
    undefined,
  ])
})

test('a chat that another window begins has its name, and is listed only if it is to be seen', async () => {
  const isShown = (id: string) => isListed(id) && !root.store.get(sessionMetaMapAtom).get(id)?.hidden
  const records = { branch: { name: 'Sales (2)' }, edit: { hidden: true } }
  // The name and the hidden flag come only with the record. Until it is there nobody knows whether
  // the chat is to be seen, so an unknown chat is not listed on its first event.
  api.getSessionMessages.mockImplementation(async (id) => session(id, records[id as keyof typeof records]))
  for (const sessionId of ['branch', 'edit']) push({ type: 'text_delta', delta: 'a', sessionId })
  expect([isShown('branch'), isShown('edit')]).toEqual([false, false])
  await vi.waitFor(() => expect(isShown('branch')).toBe(true))
  // "edit" was read too, but its record says hidden, so it doesn't show.
  expect([held('branch')?.name, isShown('edit')]).toEqual(['Sales (2)', false])
})

test('drafts are saved once a pause, and at once when the window leaves their server or closes', async () => {
  vi.useFakeTimers()
  // Two changes within the pause lead to one call, which has the later text.
  root.drafts.setText('s', 'a')
  root.drafts.setText('s', 'ab')
  await vi.advanceTimersByTimeAsync(1000)
  expect(api.setDraft.mock.calls).toEqual([['s', { text: 'ab' }]])
  root.drafts.setText('s', '')
  // The check sits inside the switch, because the order is the point: the emptied draft has to be
  // written before the calls go to another server. Afterwards it would end up at the wrong one.
  api.switchWorkspace.mockImplementation(async () => {
    expect(api.setDraft).toHaveBeenLastCalledWith('s', { text: '' })
    return null
  })
  await handleSelectWorkspace(root, 'v')
  await vi.advanceTimersByTimeAsync(1000)
  // One save after the pause and one on leaving. The timer that was still running for the second
  // must not save it again after the switch.
  expect(api.setDraft).toHaveBeenCalledTimes(2)

  // Typed when the window has already begun to leave but the page hasn't changed yet. The text has
  // to survive the switch and be saved after the next pause.
  api.switchWorkspace.mockImplementation(async () => {
    root.drafts.setText('s', 'typed on the way')
    return null
  })
  await handleSelectWorkspace(root, 'w')
  expect(root.drafts.getText('s')).toBe('typed on the way')
  await vi.advanceTimersByTimeAsync(1000)
  expect(api.setDraft).toHaveBeenLastCalledWith('s', { text: 'typed on the way' })

  // After leavePage no timer can be relied on, so a change that comes in later is written at once.
  // The check follows without any advance of the clock.
  root.drafts.leavePage()
  root.drafts.setText('s', 'reported last')
  expect(api.setDraft).toHaveBeenLastCalledWith('s', { text: 'reported last' })
})

test('a server that hangs keeps no window from leaving it', async () => {
  vi.useFakeTimers()
  // The save on leaving gets no answer. The switch may wait for it a while, but within ten seconds
  // the window has to be at the new workspace.
  api.setDraft.mockReturnValueOnce(new Promise(() => {}))
  root.drafts.setText('s', 'Typed')
  const move = handleSelectWorkspace(root, 'v')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(root.store.get(windowWorkspaceIdAtom)).toBe('v')
  await move
})

test('what is typed on the way to another server waits until the window is back', async () => {
  vi.useFakeTimers()
  const drafts = new SessionDrafts(
    { ...api, readUserAttachment: async () => null, deleteSession: async () => {} },
    playWindow(),
  )
  await drafts.load()
  // The far server's home is a copy.
  api.getSessionMessages.mockImplementation(async (id) => session(id))
  // The three steps of a switch: leave the server, read the drafts of the next, and put them in
  // place. The callback types between the reading and the replacing, when the page still shows the
  // old chat. The last second lets a pending save happen.
  const move = async (server = '', type = () => {}) => {
    drafts.leaveServer()
    const replace = await drafts.readNext(server)
    type()
    replace()
    await vi.advanceTimersByTimeAsync(1000)
    return drafts.getText('s')
  }
  // "Late" was typed into the chat of the server that was left. The far one has a chat of the same
  // id, so the text must neither show there nor be saved there, and a fresh load doesn't bring it
  // up either.
  expect(await move('wss://far', () => drafts.setText('s', 'Late'))).toBe('')
  await drafts.load('wss://far')
  expect(drafts.getText('s')).toBe('')
  expect(api.setDraft).not.toHaveBeenCalled()
  // Also while its server is out of reach.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  api.getAllDrafts.mockRejectedValueOnce(new Error('Offline'))
  // The stored drafts can't be read on the way back, but the text was kept by the window. It shows
  // all the same, and now it is saved, once, with the server it belongs to.
  expect(await move()).toBe('Late')
  expect(api.setDraft.mock.calls).toEqual([['s', { text: 'Late' }]])

  // Beside a message that is still on its way, too.
  const message = drafts.keepWhileLeaving('s', 'm', 'Sent')
  await drafts.flush()
  api.setDraft.mockClear()
  expect(await move('wss://far')).toBe('')
  // The message arrives while the window is elsewhere. The draft at its own server still holds the
  // sent text, but writing the shorter one now would send it to the far server, so that waits.
  message.end()
  await vi.advanceTimersByTimeAsync(1000)
  expect(api.setDraft).not.toHaveBeenCalled()
  expect(await move()).toBe('Late')
})

test('what an earlier version kept of a chat, without its server, reaches the server that has the chat', async () => {
  vi.useFakeTimers()
  const { kept, ...ofWindow } = playWindow()
  // An entry under the bare session id, with nothing that says to which server it belongs. The
  // server has to be asked whether it knows the chat.
  kept.s = { text: 'Of yesterday' }
  const server = { ...api, readUserAttachment: async () => null, deleteSession: async () => {} }
  const drafts = new SessionDrafts(server, ofWindow)
  api.getSessionMessages.mockResolvedValue(null)
  await drafts.load()
  // This server has no such chat, so the entry is not shown. It is not thrown away either, since
  // another server may have it.
  expect(drafts.getText('s')).toBe('')
  api.getSessionMessages.mockResolvedValue(session('s'))
  const arrive = await drafts.readNext('far')
  arrive()
  expect(drafts.getText('s')).toBe('Of yesterday')
  await vi.advanceTimersByTimeAsync(1000)
  expect(api.setDraft.mock.calls).toEqual([['s', { text: 'Of yesterday' }]])
  // The entry goes once the server that has the chat has been given the text. From then on the
  // draft is read from there.
  expect(kept).toEqual({})
})

test('a draft that another window has sent is gone here too, and what stands only here stays', async () => {
  const stored: Record<string, SessionDraft> = {}
  for (const id of ['sent', 'longer', 'other', 'typed', 'emptied']) stored[id] = { text: `Of ${id}` }
  const server = {
    ...api,
    // Hands out a copy, so that the drafts of the window don't change along with what the test
    // does to stored.
    getAllDrafts: async () => ({ ...stored }),
    getSessionMessages: async (id: string) => {
      // On a slow line, what was read is older by then than what the server has.
      await drafts.flush()
      // The message contains the text of the draft "Of sent" with a little added, as when somebody
      // finished it in another window and sent it there.
      return session(id, { messages: [user('m', { content: 'Of sent, and on' })] })
    },
    readUserAttachment: async () => null,
    deleteSession: async () => {},
  }
  const drafts: SessionDrafts = new SessionDrafts(server)
  await drafts.load()
  delete stored.sent
  delete stored.typed
  Object.assign(stored, {
    longer: { text: 'Of longer, gone on' },
    other: { text: 'New' },
    begun: { text: 'Begun' },
  })
  // Typed here after the other window had emptied that draft, and below one is emptied that the
  // server still has. Both are newer than what is read, so they have to win.
  drafts.setText('typed', 'Typed')
  drafts.setText('emptied', '')
  await drafts.catchUp()
  const texts = ['sent', 'longer', 'other', 'begun', 'typed', 'emptied'].map(drafts.getText)
  // In order: "sent" is gone from the server and found in a message, so it goes. "longer" begins
  // with the text here and is taken over. "other" has nothing in common with it, so the text here
  // stays. "begun" is new here. The last two were changed in this window and stay as they are.
  expect(texts).toEqual(['', 'Of longer, gone on', 'Of other', 'Begun', 'Typed', ''])
})

test('drafts are there after a reload, also of a session that gets another id meanwhile', async () => {
  vi.useFakeTimers()
  const server = { ...api, readUserAttachment: async () => null, deleteSession: async () => {} }
  // The first save fails, so the server never gets "Mine". Only what the window keeps can bring it
  // into the next page.
  api.setDraft.mockRejectedValueOnce(new Error('Offline'))
  const ofWindow = playWindow()
  new SessionDrafts(server, ofWindow).setText('s', 'Mine')
  await vi.advanceTimersByTimeAsync(1000)
  // The page hears of the new id as it asks for the messages.
  const renamed: SessionDrafts = new SessionDrafts(
    {
      ...server,
      getAllDrafts: async () => ({ t: { text: 'Stored' } }),
      // The comma runs both moves before the record is returned. So both ids change while loading
      // is still under way: "s" is known from the window and "t" from the server, and neither
      // draft may end up under its former id.
      getSessionMessages: async () => (renamed.move('s', 'new'), renamed.move('t', 'newer'), session('new')),
    },
    ofWindow,
  )
  await renamed.load()
  expect(['new', 'newer'].map(renamed.getText)).toEqual(['Mine', 'Stored'])
})

test('what was pasted into a draft is sent once, and not again with each change of the text', async () => {
  vi.useFakeTimers()
  const stored = [{ path: '/drafts/shot.json', name: 'shot.png' }]
  // Saving takes three seconds, longer than the pause between two saves. It answers with
  // references to the stored files, which stand for the content from then on.
  api.setDraft.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 3000, stored)))
  const content = { type: 'image' as const, mimeType: 'image/png', size: 3, base64: 'AAAA' }
  const shot = { path: 'shot.png', name: 'shot.png', ...content }
  root.drafts.setAttachments('s', [shot])
  // The user goes on typing while it is on its way.
  for (const text of ['typed', 'typed on']) {
    await vi.advanceTimersByTimeAsync(1000)
    root.drafts.setText('s', text)
  }
  // The texts were typed while the first save was on its way. They wait for its answer, so that
  // the next call can name the stored picture instead of sending it again.
  await vi.advanceTimersByTimeAsync(10_000)
  root.drafts.keepWhileLeaving('s', 'm', 'typed on', [shot])
  // The composer is emptied, but the message with the picture has not arrived yet. The draft must
  // keep the picture until then, and does so by its reference.
  root.drafts.setAttachments('s', [])
  await vi.advanceTimersByTimeAsync(1000)
  const [first, ...others] = api.setDraft.mock.calls.map(([, { attachments }]) => attachments)
  // Three calls: the first has the content, the other two just the reference. The second also has
  // the latest text, so the change to "typed" in between needed no call of its own.
  expect([first?.[0]?.content, ...others]).toEqual([content, stored, stored])
  expect(api.setDraft.mock.calls[1]?.[1]).toMatchObject({ text: 'typed on' })

  // The next window reads it when it opens the chat.
  api.getAllDrafts.mockResolvedValueOnce({ other: { text: '', attachments: stored } })
  await root.drafts.load()
  api.getDraft.mockRejectedValueOnce(new Error('Offline'))
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  // Only the reference is loaded with the list of drafts, and the content is read when the chat is
  // opened. The failure leaves the attachments empty, and it must not be remembered as done, since
  // the next try succeeds.
  await root.drafts.hydrateDraftAttachments('other')
  expect(root.drafts.getAttachments('other')).toEqual([])
  const whole = { text: '', attachments: [{ path: 'shot.png', name: 'shot.png', content }] }
  api.getDraft.mockResolvedValueOnce(whole)
  await root.drafts.hydrateDraftAttachments('other')
  expect(root.drafts.getAttachments('other')).toMatchObject([content])

  // One of the user's own files may be gone by then, and would not be missed.
  const gone = { path: '/gone.csv', name: 'gone.csv' }
  const third = { text: '', attachments: [gone] }
  api.getAllDrafts.mockResolvedValueOnce({ third })
  api.getDraft.mockResolvedValueOnce(third)
  await root.drafts.load()
  // This reference has a path but no content, and the file can't be read. The user is told its
  // name, because the message would otherwise go without it unnoticed.
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  await root.drafts.hydrateDraftAttachments('third')
  expect(toast.getToasts().at(-1)).toMatchObject({ description: 'gone.csv' })
})

test('the last of several switches counts, and a failed one leaves page and server together', async () => {
  api.getSessionsForWorkspace.mockImplementation(async (id) => [session(`of-${id}`, { workspaceId: id })])
  const shown = () => root.store.get(windowWorkspaceIdAtom)
  // Two clicks at once: the first must not finish after the second and win. In the end the window
  // is where the last one led.
  await Promise.all([handleSelectWorkspace(root, 'v'), handleSelectWorkspace(root, 'w')])
  expect(shown()).toBe('w')
  // Both lead to the same workspace and differ only in the page to show there. The route of the
  // later click replaces that of the earlier one.
  const clicks = ['first', 'last'].map((route) => handleSelectWorkspace(root, 'v', false, { route }))
  await Promise.all(clicks)
  expect(consumePendingWorkspaceSwitchRoute(root, 'v')).toBe('last')
  await handleSelectWorkspace(root, 'w')
  // The folder lies in the workspace "w". On leaving, the new chat moves to "v" and gives up the
  // folder, while the text that was begun has nothing to do with a workspace and stays.
  changeChatSettings(root, NEW_SESSION_DRAFT_ID, { workingDirectory: '/w' })
  root.drafts.setText(NEW_SESSION_DRAFT_ID, 'Begun')
  expect(held(NEW_SESSION_DRAFT_ID)).toMatchObject({ workspaceId: 'w', workingDirectory: '/w' })
  const request = { requestId: 'r', toolName: 'Bash', description: '', type: 'bash' } as const
  push({ type: 'permission_request', sessionId: 'of-w', request })
  await handleSelectWorkspace(root, 'v')
  expect([shown(), isListed('of-v')]).toEqual(['v', true])
  // Its workspace's list will not be read before a while.
  expect(root.store.get(sessionMetaMapAtom).get('of-w')?.isAsking).toBe(true)
  expect(held(NEW_SESSION_DRAFT_ID)).toMatchObject({ workspaceId: 'v', workingDirectory: undefined })
  expect(root.drafts.getText(NEW_SESSION_DRAFT_ID)).toBe('Begun')

  vi.spyOn(console, 'error').mockImplementation(() => {})
  api.switchWorkspace.mockClear()
  let reachServer = () => {}
  api.switchWorkspace.mockReturnValueOnce(new Promise((resolve) => (reachServer = () => resolve(null))))
  const first = handleSelectWorkspace(root, 'w')
  await vi.waitFor(() => expect(api.switchWorkspace).toHaveBeenCalledWith('w'))
  // "w" is reached at the server, but by then another click has led to "x", which fails. The page
  // has shown "v" the whole time, so the server has to be taken back there, which is the third
  // call.
  api.switchWorkspace.mockRejectedValueOnce(new Error('No'))
  const second = handleSelectWorkspace(root, 'x')
  reachServer()
  await Promise.all([first, second])
  expect(shown()).toBe('v')
  expect(api.switchWorkspace.mock.calls).toEqual([['w'], ['x'], ['v']])

  // Where the way back fails, too, a click on the workspace that is still shown leads there.
  const far = new Promise<null>((resolve) => (reachServer = () => resolve(null)))
  api.switchWorkspace.mockClear().mockReturnValueOnce(far)
  const away = handleSelectWorkspace(root, 'far')
  await vi.waitFor(() => expect(api.switchWorkspace).toHaveBeenCalledWith('far'))
  api.switchWorkspace.mockRejectedValueOnce(new Error('No')).mockRejectedValueOnce(new Error('No'))
  const further = handleSelectWorkspace(root, 'x')
  reachServer()
  await Promise.all([away, further])
  // The page shows "v", but the calls may still go to "far". The flag records that the two are
  // apart, and while it is set nothing may be changed at the server.
  expect([shown(), root.store.get(isBetweenServersAtom)]).toEqual(['v', true])
  // The other server may know a chat of this id, too.
  const setSessionDataSource = vi.fn()
  Object.assign(api, { setSessionDataSource })
  await chooseDataSource(root, 'v', 'of-v', 'other')
  expect(setSessionDataSource).not.toHaveBeenCalled()
  // Normally a click on the workspace that is shown has nothing to do. Here it has to make the
  // switch, as it is the way out of that state.
  await handleSelectWorkspace(root, 'v')
  expect([shown(), root.store.get(isBetweenServersAtom)]).toEqual(['v', false])
})

test('on the way to another server and back, a window keeps the mode and the chats of its own', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'r' }
  api.getWorkspaces.mockResolvedValue([
    workspace('w'),
    workspace('beside'),
    workspace('far', { remoteServer }),
  ])
  root.store.set(workspacesAtom, await api.getWorkspaces())
  api.getSessionsForWorkspace.mockImplementation(async (id) => [session(`of-${id}`, { workspaceId: id })])
  await loadSessionsFromServer(root)
  // At which server the window is for the time being. Both answers below depend on it, so a mode
  // or list that is asked for too early or too late shows as the wrong one.
  let at = 'w'
  api.getSessions.mockImplementation(async () => [session(`of-${at}`, { workspaceId: at })])
  api.getGlobalPermissionMode.mockImplementation(async () => (at === 'w' ? 'safe' : 'allow-all'))
  let seen = true
  // Once "of-w" has been absent from the list at a change of the map, seen is false and stays so.
  // This way a short gap counts, which a look at the end would not find.
  root.store.sub(sessionMetaMapAtom, () => (seen &&= isListed('of-w')))
  let goBack = Promise.resolve()
  api.switchWorkspace.mockImplementation(async (id) => {
    at = id
    if (id === 'w') return null
    // Reaching the far server counts as a new connection, and its mode arrives while the switch is
    // still open. The way back begins before the switch returns, so the mode that has just been
    // read belongs to the wrong server.
    for (const tell of reconnected) tell(true)
    await vi.waitFor(() => expect(root.store.get(globalPermissionModeAtom)).toBe('allow-all'))
    goBack = handleSelectWorkspace(root, 'w')
    return null
  })
  await handleSelectWorkspace(root, 'far')
  await goBack
  await vi.waitFor(() => expect(root.store.get(globalPermissionModeAtom)).toBe('safe'))
  expect(seen).toBe(true)

  // The mode is the server's. To ask for it in another workspace would start an engine there.
  api.switchWorkspace.mockResolvedValue(null)
  api.getGlobalPermissionMode.mockClear()
  await handleSelectWorkspace(root, 'beside')
  // "beside" is on the same server as "w". So the mode that the window has still holds, and it
  // isn't asked for.
  expect(api.getGlobalPermissionMode).not.toHaveBeenCalled()
})

test('a new chat shows nothing of a chat of the same id on a server that the window has left', async () => {
  root.store.set(workspacesAtom, [workspace('w')])
  root.store.set(windowWorkspaceIdAtom, 'w')
  const messages = [{ id: 'm', role: 'user' as const, content: 'There', timestamp: 1 }]
  // A chat that was held while the window was at the far server. The one that is created next
  // happens to get the same id.
  root.store.set(addSessionAtom, session('s', { workspaceId: 'far', name: 'There', messages }))
  Object.assign(root, { api: { ...api, createSession: async () => session('s', { workspaceId: 'w' }) } })
  await createSessionActions(root).onCreateSession('w')
  const shown = root.store.get(sessionAtomFamily('s'))
  // The new chat replaces the held one whole. Merging the two would keep the name and the
  // messages, since the new record has no name to put over the old one.
  expect([shown?.workspaceId, shown?.name, shown?.messages]).toEqual(['w', undefined, []])
})

test('nothing is shown of, or done to, what has the same id on the server that was left', async () => {
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'w' }
  root.store.set(workspacesAtom, [workspace('w'), workspace('far', { remoteServer })])
  // Two chats that differ only in their name, so that each check below can tell which one it has
  // met.
  const [here, there] = ['Here', 'There'].map((name) => session('s', { name }))
  root.store.set(addSessionAtom, { ...here!, model: 'of-here', messageCount: 3 })
  // Adding the chat may count it as loaded. With the empty set it has to be asked for, and that
  // answer is held back until after the switch.
  root.store.set(loadedSessionsAtom, new Set<string>())
  let answerLate = (_: Session) => {}
  api.getSessionMessages.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)))
  const load = root.store.set(ensureSessionMessagesLoadedAtom, 's')
  let confirm = (_: boolean) => {}
  api.showDeleteSessionConfirmation.mockReturnValueOnce(new Promise((resolve) => (confirm = resolve)))
  const actions = createSessionActions(root)
  // Three things are now under way for this server: the messages, the question whether to delete,
  // and a creation. None of them may take effect once the calls go to another one.
  const deletion = actions.onDeleteSession('s')
  let create = (_: Session) => {}
  api.createSession.mockReturnValueOnce(new Promise((resolve) => (create = resolve)))
  const creation = actions.onCreateSession('w')

  let list = (_: Session[]) => {}
  api.getSessions.mockReturnValueOnce(new Promise((resolve) => (list = resolve)))
  const move = handleSelectWorkspace(root, 'far')
  await vi.waitFor(() => expect(api.getSessions).toHaveBeenCalled())
  // The calls and events are the far server's already.
  create(session('s'))
  expect(await actions.onArchiveSession('s')).toBe(false)
  // To begin a chat now would begin it at the far server, so it is refused, and the creation that
  // was answered meanwhile is rejected, too. Archiving has false to say the same.
  await expect(actions.onCreateSession('w')).rejects.toThrow()
  await expect(creation).rejects.toThrow()
  // The far server has deleted its own "s". The page still shows the one from here, which has to
  // stay until the new list arrives.
  push({ type: 'session_deleted', sessionId: 's' })
  expect(held('s')?.name).toBe('Here')
  list([there!])
  await move

  const messages = [{ id: 'm', role: 'user' as const, content: 'Here', timestamp: 1 }]
  // The late record and the late confirmation come when the far chat of the same id is already
  // shown. The record must not be laid over it, and the confirmation was given for another chat.
  answerLate({ ...here!, messages })
  confirm(true)
  expect(await deletion).toBe(false)
  await load
  expect(held('s')).toEqual(there)
  // No command and no deletion has reached the server. The name alone would not prove that,
  // because a call leaves no trace in the store before it is answered.
  expect([api.sessionCommand, api.deleteSession].flatMap(({ mock }) => mock.calls)).toEqual([])
})

test('a server that has lost its data is not taken for one without chats', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'r' }
  api.getWorkspaces.mockResolvedValue([workspace('far', { name: '远方', remoteServer })])
  root.store.set(workspacesAtom, await api.getWorkspaces())
  root.store.set(windowWorkspaceIdAtom, 'far')
  const testRemoteConnection = vi.fn(async () => ({
    ok: true,
    remoteWorkspaces: [{ id: 'r', name: 'There' }],
  }))
  Object.assign(root.api, { testRemoteConnection })
  // The toasts are kept outside the store and so may be left from earlier tests. Only the
  // difference is checked.
  const before = toast.getToasts().length
  await recoverAfterReconnect(root, true)
  expect(toast.getToasts()).toHaveLength(before)
  // The list of chats is empty both times. What makes the difference is whether the server still
  // knows the workspace "r": without it the emptiness is a loss, and the user is told.
  testRemoteConnection.mockResolvedValue({ ok: true, remoteWorkspaces: [] })
  await recoverAfterReconnect(root, true)
  expect(toast.getToasts()).toHaveLength(before + 1)
})

test('sessions that the engine has begun elsewhere join the list after a switch', async () => {
  // With options the answer is the quick one, without them it has what was begun elsewhere, too.
  // The switch shows the first and adds the second later, so it needn't wait for the slower list.
  api.getSessionsForWorkspace.mockImplementation(async (_id, options?: object) =>
    options ? [session('known')] : [session('known'), session('elsewhere')],
  )
  await handleSelectWorkspace(root, 'v')
  expect(isListed('known')).toBe(true)
  await vi.waitFor(() => expect(isListed('elsewhere')).toBe(true))
})

test('a window follows the list of workspaces, and leaves one that was removed elsewhere', async () => {
  api.getWorkspaces.mockResolvedValue([workspace('v'), workspace('w'), workspace('new')])
  tellOfWorkspaces()
  await vi.waitFor(() => expect(root.store.get(workspacesAtom)).toHaveLength(3))
  expect(root.store.get(windowWorkspaceIdAtom)).toBe('w')
  // The workspace of the window is gone from the list. It moves to one that is left, and the toast
  // bears the id of the removed one, so that being told twice doesn't show it twice.
  api.getWorkspaces.mockResolvedValue([workspace('v'), workspace('new')])
  tellOfWorkspaces()
  await vi.waitFor(() => expect(root.store.get(windowWorkspaceIdAtom)).toBe('v'))
  expect(toast.getToasts().at(-1)).toMatchObject({ id: 'removed:w' })

  // What was changed elsewhere while the line was cut for long.
  api.getWorkspaces.mockResolvedValue([workspace('v')])
  api.listLlmConnectionsWithStatus.mockResolvedValue([{ slug: 'new' } as LlmConnectionWithStatus])
  for (const tell of reconnected) tell(true)
  await vi.waitFor(() => expect(root.store.get(workspacesAtom)).toHaveLength(1))
  await vi.waitFor(() => expect(root.store.get(llmConnectionsAtom)).toHaveLength(1))
  // Each time the server may be a new one, which has not looked for models yet.
  for (const count of [1, 2]) {
    await vi.waitFor(() => expect(api.refreshLlmConnectionModels).toHaveBeenCalledTimes(count))
    await vi.waitFor(() => expect(api.listLlmConnectionsWithStatus).toHaveBeenCalledTimes(2 * count))
    for (const tell of reconnected) tell(true)
  }
})

test('a model that could not be chosen over a cut line does not stay the default on show', async () => {
  const connection = { slug: 'c', isDefault: true, defaultModel: 'stored' } as LlmConnectionWithStatus
  const shown = () => root.store.get(llmConnectionsAtom)[0]?.defaultModel
  root.store.set(llmConnectionsAtom, [connection])
  api.listLlmConnectionsWithStatus.mockResolvedValue([connection])
  Object.assign(api, { setSessionModel: async () => Promise.reject(new Error('Refused')) })
  // The wanted model shows as the default at once, before the server has agreed. After the refusal
  // the list is read again, and that brings the stored one back.
  changeChatSettings(root, 's', { model: 'wanted' })
  expect(shown()).toBe('wanted')
  await vi.waitFor(() => expect(shown()).toBe('stored'))
})

test('a window whose line is cut while it opens knows the models once it is back', async () => {
  const connection = { slug: 'a', models: [{ id: 'm' }] } as LlmConnectionWithStatus
  const lost = new CodedError(CONNECTION_LOST, 'Connection lost')
  api.listLlmConnectionsWithStatus.mockRejectedValueOnce(lost).mockResolvedValue([connection])
  Object.assign(api, { isDebugMode: async () => false })
  tellOfConnection('reconnecting')
  // Noted before loading begins. Once there are more listeners, the failed question waits for the
  // line, and only then does reporting "connected" test that it is asked again.
  const listeners = connectionListeners.size
  loadReadyState(root)
  await vi.waitFor(() => expect(connectionListeners.size).toBeGreaterThan(listeners))
  tellOfConnection('connected')
  await vi.waitFor(() => expect(root.store.get(llmConnectionsAtom)).toEqual([connection]))
})

test('back in a workspace, the sessions at work are read anew', async () => {
  const working = session('s', { isProcessing: true, messageCount: 1 })
  api.getSessionsForWorkspace.mockImplementation(async (id) => (id === 'w' ? [working, session('t')] : []))
  api.getSessionMessages.mockResolvedValue({ ...working, messages: [user('m')] })
  // The counts add up over the whole test. Arriving in "w" reads one chat each time, the one at
  // work: its events may have passed while the window was elsewhere. "t" is at rest and isn't
  // read.
  for (const [id, count] of [
    ['v', 0],
    ['w', 1],
    ['v', 1],
    ['w', 2],
  ] as const) {
    await handleSelectWorkspace(root, id)
    expect(api.getSessionMessages).toHaveBeenCalledTimes(count)
  }
})

test('after lost events the open session and all at work are read anew, patiently', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const working = session('s', { isProcessing: true, messageCount: 1 })
  api.getSessions.mockResolvedValue([working, session('rest')])
  tellOfMode('allow-all')
  expect(root.store.get(globalPermissionModeAtom)).toBe('allow-all')
  // With false no session events were lost, so the list isn't read. The mode is asked for all the
  // same and goes from "allow-all" to "safe".
  await recoverAfterReconnect(root, false)
  await vi.advanceTimersByTimeAsync(0)
  expect(root.store.get(globalPermissionModeAtom)).toBe('safe')
  expect(api.getSessions).not.toHaveBeenCalled()
  selected = 's'
  // "rest" counts as loaded and has an entry for requests, both from before the cut. Neither can
  // be relied on after lost events, so both have to be gone at the end.
  root.store.set(loadedSessionsAtom, new Set(['rest']))
  root.store.set(pendingPermissionsAtom, new Map([['rest', []]]))
  api.getSessionMessages
    .mockResolvedValueOnce(null)
    .mockResolvedValue(session('s', { messages: [user('m')] }))
  const recovery = recoverAfterReconnect(root, true)
  await vi.advanceTimersByTimeAsync(2000)
  await recovery
  // The first answer is null although the list has the chat, so it is asked for a second time
  // after a while. "rest" is not read: it is neither open nor at work.
  expect(api.getSessionMessages.mock.calls).toEqual([['s'], ['s']])
  expect(held('s')).toMatchObject({ isProcessing: false, messages: [{ id: 'm' }] })
  expect([...root.store.get(loadedSessionsAtom)]).toEqual(['s'])
  expect(root.store.get(pendingPermissionsAtom).size).toBe(0)

  // It came to its end meanwhile, and the user is elsewhere.
  const showNotification = vi.fn(async () => {})
  // The window has no focus, so the end of a turn is worth a notification.
  const away = { isChannelAvailable: () => true, getWindowFocusState: async () => false, showNotification }
  const silent = {
    onWindowFocusChange: vi.fn(),
    onNotificationNavigate: vi.fn(),
    refreshBadge: async () => {},
  }
  Object.assign(api, away, silent)
  root.store.set(notificationsEnabledAtom, true)
  startNotifications(root)
  // Whether its message got through was not heard either.
  const messages = [user('m', { isPending: true })]
  // The turn ran when the line was cut, and the list says that it doesn't any more. No "complete"
  // will come for it, so the recovery has to notice the end by itself and notify once.
  root.store.set(addSessionAtom, session('done', { isProcessing: true, messages }))
  api.getSessions.mockResolvedValue([session('done')])
  api.getSessionMessages.mockImplementation(async (id) => session(id, { name: id, messages: [user('m')] }))
  await recoverAfterReconnect(root, true)
  expect(showNotification.mock.calls).toEqual([['done', expect.any(String), 'w', 'done']])
  expect(held('done')?.isProcessing).toBe(false)
})

test('after a long cut, a message is on its way until the server has taken it', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  root.store.set(addSessionAtom, session('s', { isProcessing: true, messages: [user('m')] }))
  let answer = () => {}
  api.sendMessage.mockReturnValue(new Promise((resolve) => (answer = () => resolve({ started: true }))))
  const sent = handleSendMessage(root, 's', 'Mine')
  // The server knows two messages more than the window, but not "Mine", whose call is still open.
  const messages = [user('m'), user('n'), user('o')]
  api.getSessions.mockResolvedValue([session('s')])
  api.getSessionMessages.mockResolvedValue(session('s', { messages }))
  await recoverAfterReconnect(root, true)
  // What the server has comes first, and the message on its way stands behind it. The record says
  // that nothing runs, yet the chat counts as at work as long as the message is unanswered.
  expect(held('s')).toMatchObject({ isProcessing: true, messages: [...messages, { content: 'Mine' }] })
  // Somebody stopped the turn behind which it waited, so it is in the composer again.
  answer()
  await sent
  await recoverAfterReconnect(root, true)
  // The call has been answered now, so the record alone counts. It doesn't have "Mine", and
  // keeping the message would show something that the server doesn't know.
  expect(held('s')).toMatchObject({ isProcessing: false, messages })
})

test('a chat that another window begins under the former id of another one is listed', async () => {
  root.store.set(addSessionAtom, session('s'))
  push({ type: 'session_id_changed', previousId: 's', sessionId: 'last' })
  // A late event of the old chat under its former id must not list it again. A user's message
  // under that id, further on, is the beginning of another chat and has to.
  push({ type: 'complete', sessionId: 's' })
  expect(isListed('s')).toBe(false)
  api.getSessionMessages.mockResolvedValue(session('s', { messages: [user('m')] }))
  push({ type: 'user_message', sessionId: 's', message: user('m'), status: 'accepted' })
  await vi.waitFor(() => expect(isListed('s')).toBe(true))
  expect(held('s')?.messages).toMatchObject([{ id: 'm' }])
})

test('what was typed in a chat that was deleted while the line was cut stands in a new one', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  root.store.set(addSessionAtom, session('s'))
  selected = 's'
  root.drafts.setText('s', 'Typed')
  // A server that runs without its data will have the chat again.
  api.getSessions.mockResolvedValue([])
  await recoverAfterReconnect(root, true)
  // The list came back empty, which may mean that the server lacks its data. So nothing is given
  // up on that evidence, and the draft stays where it was.
  expect(root.drafts.getText('s')).toBe('Typed')

  root.store.set(addSessionAtom, session('s'))
  // Now the list has another chat but not "s", so "s" was deleted. Nothing is selected any more,
  // and the text moves to the new chat.
  api.getSessions.mockResolvedValue([session('rest')])
  await recoverAfterReconnect(root, true)
  expect([selected, root.drafts.getText(NEW_SESSION_DRAFT_ID)]).toEqual([null, 'Typed'])
})

test('a session that is silent for two minutes of work is read anew', async () => {
  // The root was started with the real clock, and timers that began there don't follow the played
  // one. So it is stopped and started again after the clock has been replaced.
  stop()
  vi.useFakeTimers()
  stop = startRoot(root)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  root.store.set(addSessionAtom, session('s', { isProcessing: true }))
  push({ type: 'text_delta', delta: 'a', sessionId: 's' })
  api.getSessionMessages.mockResolvedValue(session('s', { messages: [user('m'), user('n')] }))
  // The event above is the last sign of life. After 90 seconds nothing is asked yet, and with the
  // 30 that follow the two minutes are full, so the chat is read and turns out to be finished.
  await vi.advanceTimersByTimeAsync(90_000)
  expect(api.getSessionMessages).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(held('s')).toMatchObject({ isProcessing: false, messages: [{ id: 'm' }, { id: 'n' }] })
})

test('a change that fails takes back only itself', async () => {
  const actions = createSessionActions(root)
  api.getSessions.mockResolvedValue([session('s', { name: 'Old' })])
  await loadSessionsFromServer(root)
  let fail = () => {}
  // The first renaming fails after the second has been made. Going back to the name from before
  // the first would give "Old" and lose "Second", which has not failed.
  api.sessionCommand.mockReturnValueOnce(new Promise((_, reject) => (fail = () => reject(new Error('Busy')))))
  void actions.onRenameSession('s', 'First')
  void actions.onRenameSession('s', 'Second')
  fail()
  // Lets the rejection be handled before the name is checked. Waiting for a change would not do,
  // as nothing is supposed to change here.
  await new Promise((resolve) => setTimeout(resolve))
  expect(held('s')?.name).toBe('Second')
  api.sessionCommand.mockRejectedValueOnce(new Error('Busy'))
  void actions.onRenameSession('s', 'Third')
  // "Third" fails with nothing after it, so the name returns to the one before, which is "Second"
  // and not the "Old" of the list.
  await vi.waitFor(() => expect(held('s')?.name).toBe('Second'))
})

test('a deletion asks first, and leaves the deleted session only then', async () => {
  const actions = createSessionActions(root)
  selected = 's'
  // The question is answered with no by default. Then nothing is called, the chat stays selected,
  // and the result false says that it still exists.
  expect(await actions.onDeleteSession('s', false, 'Chat')).toBe(false)
  expect([selected, api.deleteSession.mock.calls.length]).toEqual(['s', 0])
  api.showDeleteSessionConfirmation.mockResolvedValue(true)
  expect(await actions.onDeleteSession('s')).toBe(true)
  expect(showNewChat).toHaveBeenCalledOnce()

  // Who has gone to another one meanwhile stays there.
  api.deleteSession.mockImplementationOnce(async () => void (selected = 'next'))
  expect(await actions.onDeleteSession('s')).toBe(true)
  expect(showNewChat).toHaveBeenCalledOnce()
})

// The scheme counts in either case of letters, and text without one is taken, too, be it a host
// with a port or plain words. The colon before 8080 must not make "example.com" look like a
// scheme.
test.each([
  ['HTTPS://example.com', true],
  ['example.com:8080/x', true],
  ['plain words', true],
  ['ftp://example.com', false],
  ['mailto:a@example.com', false],
])('%s opens in the built-in browser: %s', (text, expected) => {
  expect(opensInBuiltInBrowser(text)).toBe(expected)
})
