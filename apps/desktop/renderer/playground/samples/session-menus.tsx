/*
 * Puts the menu for one session, the menu for a batch and the filter menu side by side over two
 * made-up sessions. SessionMenus hands the provider a callback that fills the store with labels,
 * statuses and a selection, and Menus reads the sessions and filters back from atoms. Label
 * changes go through an overridden shell callback into the session atoms, and the JSON at the end
 * prints labels and filters, so the effect of a choice can be read on the page.
 */
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { getDefaultLabelConfig } from '@lumet/shared/labels/default-labels'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { getDefaultStatusConfig } from '@lumet/shared/statuses/default-statuses'
import { Button } from '@lumet/ui/controls/Button'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
} from '@lumet/ui/controls/StyledDropdown'
import { useAtomValue, useSetAtom } from 'jotai'
import type { ReactNode } from 'react'
import { sessionSelection } from '@/atoms/entity-selection'
import { labelsAtom, sessionStatusesAtom } from '@/atoms/page-cells'
import { updateSessionAtom } from '@/atoms/session-writes'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { BatchSessionMenu } from '@/components/session-list/BatchSessionMenu'
import { FilterDropdownContent } from '@/components/session-list/filter/FilterDropdownContent'
import { SessionMenu } from '@/components/session-list/SessionMenu'
import { AppShellProvider, useAppShellContext } from '@/contexts/app-shell-context'
import { selectAll } from '@/lib/multi-select'
import { viewFiltersAtom } from '@/navigation/session-list'
import { pushPanelAtom } from '@/navigation/panel-stack'
import { PLAYGROUND_WORKSPACE_ID } from '../mock-messaging'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'

// Runs as the module loads, before a component here renders, and changes the one flags object that
// other importers share.
FEATURE_FLAGS.sessionLabelsUi = true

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
 * Menus looks up 'One' by its id and the selection below names both ids, so renaming a session
 * means changing those places too.
 */
const SESSIONS = [session('One', ['priority::3']), session('Two', ['bug'])]

/** What can be done with a session or several, and how their list is narrowed, with labels. */
export default function SessionMenus() {
  return (
    <PlaygroundAppShellProvider
      sessions={SESSIONS}
      prepare={(store) => {
        store.set(labelsAtom, getDefaultLabelConfig().labels)
        store.set(sessionStatusesAtom, getDefaultStatusConfig().statuses)
        // BatchSessionMenu gets no props, so the sessions it acts on have to come from shared
        // state such as this selection.
        store.set(sessionSelection.stateAtom, selectAll(['One', 'Two']))
        store.set(pushPanelAtom, { route: 'allSessions' })
      }}
    >
      <Menus />
    </PlaygroundAppShellProvider>
  )
}

function Menus() {
  const metas = useAtomValue(sessionMetaMapAtom)
  const filters = useAtomValue(viewFiltersAtom)
  const update = useSetAtom(updateSessionAtom)
  const shell = useAppShellContext()
  // The shell's entries are spread first so that the handler below replaces theirs while the rest
  // stay as they were.
  const context = {
    ...shell,
    // An id without a session gives a falsy `held`, which is passed back as it is instead of being
    // turned into an object with nothing but labels.
    onSessionLabelsChange: (id: string, labels: string[]) =>
      update(id, (held) => held && { ...held, labels }),
  }
  // The non-null assertion on 'One' holds only if the store has that session by the time this
  // renders.
  return (
    <AppShellProvider value={context}>
      <main className="flex items-start gap-4 p-8">
        <Menu name="One session">
          <SessionMenu session={metas.get('One')!} onRename={() => {}} />
        </Menu>
        <Menu name="Two sessions">
          <BatchSessionMenu />
        </Menu>
        <Menu name="Filter">
          <FilterDropdownContent />
        </Menu>
        <output className="text-xs whitespace-pre">
          {JSON.stringify({ labels: [...metas.values()].map(({ labels }) => labels), filters })}
        </output>
      </main>
    </AppShellProvider>
  )
}

function Menu({ name, children }: { name: string; children: ReactNode }) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline">{name}</Button>
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent align="start">{children}</StyledDropdownMenuContent>
    </DropdownMenu>
  )
}
