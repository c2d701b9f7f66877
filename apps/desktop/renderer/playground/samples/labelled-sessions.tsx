/*
 * Renders the session list with sessions that carry several labels, an unknown one, or none. The
 * provider's store is filled with the default labels and statuses first, and the list then works
 * on that store. Label changes go back into it through a replaced shell callback.
 */
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { getDefaultLabelConfig } from '@lumet/shared/labels/default-labels'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { getDefaultStatusConfig } from '@lumet/shared/statuses/default-statuses'
import { useSetAtom } from 'jotai'
import { labelsAtom, sessionStatusesAtom } from '@/atoms/page-cells'
import { updateSessionAtom } from '@/atoms/session-writes'
import { SessionList } from '@/components/session-list/SessionList'
import { AppShellProvider, useAppShellContext } from '@/contexts/app-shell-context'
import { PLAYGROUND_WORKSPACE_ID } from '../mock-messaging'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'

// Set at load, so the flag is on before any component here renders.
FEATURE_FLAGS.sessionLabelsUi = true

/**
 * The id is also the visible name, so names must be unique.
 */
const session = (id: string, labels: string[]): Session => ({
  id,
  name: id,
  labels,
  workspaceId: PLAYGROUND_WORKSPACE_ID,
  workspaceName: 'Playground',
  workspaceRootPath: '/mock',
  isProcessing: false,
  messages: [],
})
/**
 * The part after '::' is the value of a label, as in 'priority::3'.
 */
const SESSIONS = [
  session('Labelled', ['gone::x', 'bug', 'priority::3']),
  session('With a deleted label', ['gone']),
  session('Plain', []),
]

/** Labels as they stand in the list of sessions. */
export default function LabelledSessions() {
  return (
    <PlaygroundAppShellProvider
      sessions={SESSIONS}
      prepare={(store) => {
        store.set(labelsAtom, getDefaultLabelConfig().labels)
        store.set(sessionStatusesAtom, getDefaultStatusConfig().statuses)
      }}
    >
      <List />
    </PlaygroundAppShellProvider>
  )
}

/**
 * Has to sit below the playground provider, whose context it extends and whose store it writes to.
 */
function List() {
  const update = useSetAtom(updateSessionAtom)
  const context = {
    ...useAppShellContext(),
    // Replaces the labels as a whole; an unknown session stays null.
    onSessionLabelsChange: (id: string, labels: string[]) =>
      update(id, (held) => held && { ...held, labels }),
  }
  return (
    <AppShellProvider value={context}>
      <section className="flex h-screen w-70 flex-col border-r bg-navigator">
        <SessionList />
      </section>
    </AppShellProvider>
  )
}
