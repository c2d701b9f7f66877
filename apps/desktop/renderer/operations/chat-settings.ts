/*
 * Takes what the composer changes and passes each setting on to where it is kept. Mode, thinking
 * level and model are handled alike for every chat. After that the ways part: an unsent chat
 * stores the rest in its draft, while an existing session sends each setting to the server by
 * itself, so one can fail without holding up the others.
 */
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import { isUnsentChat, unsentChatAtomFamily } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { canChangeSetting } from './leave-server'
import { showDefaultModel } from './llm-connections'
import { handleSessionOptionsChange } from './permission-modes'
import type { Root } from './root'
import { orSayWhyNot, sayWhyNot } from './say-why-not'
import { createSessionActions } from './session-actions'

/** What the user sets for a chat in its composer. A model comes with its connection. */
export type ChatSettings = Pick<
  CreateSessionOptions,
  | 'permissionMode'
  | 'thinkingLevel'
  | 'model'
  | 'llmConnection'
  | 'workingDirectory'
  | 'enabledSourceSlugs'
  | 'sessionStatus'
  | 'labels'
>

/** A folder that is remembered may be gone. No server has the chat yet that would refuse it. */
async function checkFolder({ api, store }: Root, draftId: string, folder: string): Promise<void> {
  const draftAtom = unsentChatAtomFamily(draftId)
  // Read before the first `await`, while the draft still holds the former folder. The caller
  // relies on this: it starts the check first and writes the new folder right after.
  const before = store.get(draftAtom).createOptions?.workingDirectory
  try {
    await api.listServerDirectory(folder)
  } catch (error) {
    sayWhyNot(error, 'toast.folderRefused')
    // Puts the former folder back only if the refused one is still chosen. If the user has picked
    // another since, that choice stays.
    store.set(draftAtom, (draft) =>
      draft.createOptions?.workingDirectory === folder
        ? { ...draft, createOptions: { ...draft.createOptions, workingDirectory: before } }
        : draft,
    )
  }
}

/** An unsent chat keeps what is chosen for the session that its first message makes. */
export function changeChatSettings(root: Root, sessionId: string, settings: ChatSettings): void {
  const { api, store } = root
  const { permissionMode, thinkingLevel, model, llmConnection } = settings
  if (!canChangeSetting(root)) return
  if (permissionMode || thinkingLevel) {
    handleSessionOptionsChange(root, sessionId, {
      ...(permissionMode && { permissionMode }),
      ...(thinkingLevel && { thinkingLevel }),
    })
  }
  if (model) {
    const workspaceId = store.get(windowWorkspaceIdAtom)
    // The same promise goes to both calls below, so the shown default and the message about a
    // failure depend on one request. Without a workspace nothing is sent and it counts as done.
    const change = workspaceId
      ? api.setSessionModel(sessionId, workspaceId, model, llmConnection)
      : Promise.resolve()
    showDefaultModel(root, model, llmConnection, change)
    void orSayWhyNot(change, 'toast.settingNotSaved')
  }
  if (isUnsentChat(sessionId)) {
    // Has to stay ahead of the `store.set` below, or the check would remember the new folder as
    // the former one.
    if (settings.workingDirectory) void checkFolder(root, sessionId, settings.workingDirectory)
    store.set(unsentChatAtomFamily(sessionId), (draft) => ({
      ...draft,
      // The mode is the whole app's from now on.
      createOptions: {
        ...draft.createOptions,
        ...settings,
        ...(permissionMode && { permissionMode: undefined }),
      },
    }))
    // The server has no session under this id yet, so the commands below would have nothing to act
    // on.
    return
  }
  const actions = createSessionActions(root)
  const { workingDirectory, enabledSourceSlugs, sessionStatus, labels } = settings
  if (workingDirectory) {
    const change = api.sessionCommand(sessionId, { type: 'updateWorkingDirectory', dir: workingDirectory })
    void orSayWhyNot(change, 'toast.settingNotSaved')
  }
  // An empty list is truthy, so taking away the last source or label is sent as well; only a
  // setting that was not given is skipped.
  if (enabledSourceSlugs) void actions.onSessionSourcesChange(sessionId, enabledSourceSlugs)
  if (sessionStatus) void actions.onSessionStatusChange(sessionId, sessionStatus)
  if (labels) void actions.onSessionLabelsChange(sessionId, labels)
}
