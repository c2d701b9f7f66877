/*
 * Builds what a composer needs around it: a shell with one empty session, atoms filled from the
 * props, and a chat context. Each value is written by a Given, a component that renders nothing
 * and writes to the jotai store when it is mounted and whenever its value changes. The Givens
 * stand inside the shell provider, so useStore gives them the store in force there. The parts
 * under test can change the same atoms, as nothing is written back until a prop changes.
 */
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { useStore } from 'jotai'
import { useEffectEvent, useLayoutEffect, type ReactNode } from 'react'
import { labelsAtom, sessionStatusesAtom, sourcesAtom } from '@/atoms/page-cells'
import { updateSessionAtom } from '@/atoms/session-writes'
import { backgroundTasksAtomFamily, type BackgroundTask } from '@/atoms/sessions'
import { globalPermissionModeAtom } from '@/atoms/window-state'
import { ChatProvider, type ChatFollowUps, type ChatProps } from '@/contexts/chat-context'
import type { Store } from '@/operations/root'
import { mockInputCallbacks } from '../../mock-callbacks'
import { PLAYGROUND_WORKSPACE_ID } from '../../mock-messaging'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'

export const STAGE_SESSION_ID = 'playground-session'

/**
 * Stays as it is for each stage. Settings are not put in here but merged over the stored session,
 * field by field.
 */
const session: Session = {
  id: STAGE_SESSION_ID,
  workspaceId: PLAYGROUND_WORKSPACE_ID,
  workspaceName: 'Playground',
  workspaceRootPath: '/mock',
  isProcessing: false,
  messages: [],
}
const NO_FOLLOW_UPS: ChatFollowUps = { items: [], show: () => {} }
/**
 * One array for all renders. A literal `[]` as default would be new each time, so Given would
 * write again on each render and undo what was changed in the stage. The default for settings can
 * be a new object, since only its single values are compared.
 */
const NONE: never[] = []

/**
 * The two omitted fields are set by the stage itself. The remaining chat props are spread after
 * them and would otherwise replace them.
 */
interface ChatStageProps extends Partial<Omit<ChatProps, 'sessionId' | 'sendMessage'>> {
  permissionMode?: PermissionMode
  tasks?: BackgroundTask[]
  statuses?: StatusConfig[]
  labels?: LabelConfig[]
  sources?: LoadedSource[]
  /** Each field by itself. */
  settings?: Partial<Session>
  children: ReactNode
}

/** One chat, for the parts around its composer. What is changed in it holds until that value is given anew. */
export function ChatStage({
  permissionMode = 'ask',
  tasks = NONE,
  statuses = NONE,
  labels = NONE,
  sources = NONE,
  settings = {},
  followUps = NO_FOLLOW_UPS,
  children,
  ...chat
}: ChatStageProps) {
  // The Givens stand before the ChatProvider because React runs the layout effects of earlier
  // siblings first. The atoms are thus filled before an effect in the children runs, though not
  // yet during their first render.
  return (
    <PlaygroundAppShellProvider sessions={[session]} context={{ isFocusedPanel: true }}>
      <Given value={permissionMode} put={(store, mode) => store.set(globalPermissionModeAtom, mode)} />
      <Given
        value={tasks}
        put={(store, list) => store.set(backgroundTasksAtomFamily(STAGE_SESSION_ID), list)}
      />
      <Given value={statuses} put={(store, list) => store.set(sessionStatusesAtom, list)} />
      <Given value={labels} put={(store, list) => store.set(labelsAtom, list)} />
      <Given value={sources} put={(store, list) => store.set(sourcesAtom, list)} />
      {Object.entries(settings).map(([field, value]) => (
        <Given
          key={field}
          value={value}
          put={(store) =>
            store.set(updateSessionAtom, STAGE_SESSION_ID, (held) => held && { ...held, [field]: value })
          }
        />
      ))}
      <ChatProvider
        sessionId={STAGE_SESSION_ID}
        sendMessage={mockInputCallbacks.onSubmit}
        followUps={followUps}
        {...chat}
      >
        {children}
      </ChatProvider>
    </PlaygroundAppShellProvider>
  )
}

/**
 * Values are compared by identity, so callers have to keep their lists stable: an equal but new
 * array is written again.
 */
function Given<Value>({ value, put }: { value: Value; put: (store: Store, value: Value) => void }) {
  const store = useStore()
  // `put` is a new function on each render. As an effect event it is always the latest one, yet
  // does not make the effect run.
  const putNow = useEffectEvent(put)
  // A layout effect, so the values are in before the browser paints. Nothing is cleaned up: a
  // field that later disappears from the settings keeps its last value, and has to be given as
  // undefined to be cleared.
  useLayoutEffect(() => putNow(store, value), [store, value])
  return null
}
