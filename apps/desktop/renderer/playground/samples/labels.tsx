/*
 * Shows labels and background tasks around a composer. The provider's store is prepared with
 * labels, statuses, two tasks and a labelled session, which the composer parts reach through the
 * session id 'labelled'. The badge row on top works on separate local state instead, and the
 * output line prints that state after each change.
 */
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { getDefaultLabelConfig } from '@lumet/shared/labels/default-labels'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { getDefaultStatusConfig } from '@lumet/shared/statuses/default-statuses'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { useState } from 'react'
import { AddLabelPopover } from '@/app/shell/AddLabelPopover'
import { labelsAtom, sessionStatusesAtom } from '@/atoms/page-cells'
import { updateSessionAtom } from '@/atoms/session-writes'
import { backgroundTasksAtomFamily, type BackgroundTask } from '@/atoms/sessions'
import { FreeFormInput } from '@/components/composer/FreeFormInput'
import { LabelBadgeRow } from '@/components/labels/LabelBadgeRow'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import { ChatProvider } from '@/contexts/chat-context'
import { PLAYGROUND_WORKSPACE_ID } from '../mock-messaging'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'

FEATURE_FLAGS.sessionLabelsUi = true

/**
 * Adds a label with a date value to the defaults, for 'due::2026-01-30' to refer to.
 */
const labels = [
  ...getDefaultLabelConfig().labels,
  { id: 'due', name: 'Due', color: 'accent' as const, valueType: 'date' as const },
]
const session: Session = {
  id: 'labelled',
  workspaceId: PLAYGROUND_WORKSPACE_ID,
  workspaceName: 'Playground',
  workspaceRootPath: '/mock',
  isProcessing: false,
  messages: [],
}
/**
 * Mixes plain ids with ids that carry a value after '::'.
 */
const LABELS = ['bug', 'priority::3', 'project', 'due::2026-01-30', 'gone::x']
/**
 * Started 90 seconds before the module loaded, while its elapsed time is still zero.
 */
const shell: BackgroundTask = {
  id: 'shell_abc123456',
  type: 'shell',
  toolUseId: '1',
  startTime: Date.now() - 90_000,
  elapsedSeconds: 0,
  intent: 'Serve the report',
}
/**
 * Takes over the start time and intent but needs its own ids. 3660 seconds make an hour and a
 * minute, which tests a long duration.
 */
const subAgent: BackgroundTask = {
  ...shell,
  id: 'task42',
  type: 'dadud',
  toolUseId: '2',
  elapsedSeconds: 3660,
}
/**
 * Kept outside the component, so the chat context gets the same object on each render.
 */
const followUps = { items: [], show: () => {} }

/** Labels as they stand above a composer, and its "#" menu. */
export default function LabelsSample() {
  // Starts from the same list as the session in the store, but edits in the badge row change just
  // this copy.
  const [applied, setApplied] = useState(LABELS)
  return (
    <PlaygroundAppShellProvider
      sessions={[session]}
      prepare={(store) => {
        store.set(labelsAtom, labels)
        store.set(sessionStatusesAtom, getDefaultStatusConfig().statuses)
        store.set(backgroundTasksAtomFamily('labelled'), [shell, subAgent])
        // The session must be in the store by now, as a missing one stays null and would get no
        // labels.
        store.set(updateSessionAtom, 'labelled', (held) => held && { ...held, labels: LABELS })
      }}
      context={{ isFocusedPanel: true }}
    >
      <TooltipProvider>
        <main className="mx-auto mt-80 flex max-w-[760px] flex-col gap-3 p-6">
          <LabelBadgeRow sessionLabels={applied} labels={labels} onLabelsChange={setApplied} />
          <output className="text-xs text-muted-foreground">{applied.join(' ')}</output>
          <ChatProvider sessionId="labelled" sendMessage={() => {}} followUps={followUps}>
            <ActiveOptionBadges />
            <div className="rounded-[16px] bg-input shadow-middle">
              <FreeFormInput />
            </div>
          </ChatProvider>
        </main>
        <AddLabelPopover />
      </TooltipProvider>
    </PlaygroundAppShellProvider>
  )
}
