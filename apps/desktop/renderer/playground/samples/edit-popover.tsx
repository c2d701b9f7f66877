/*
 * Shows the edit popovers outside the app with a mock agent behind them. MockShell supplies the
 * shell context, WorkingAgent replaces two of its callbacks, and the buttons and the settings row
 * get that changed context because they are rendered inside it. A sent message goes into the Jotai
 * store as a user message, and a timer later appends the answer to the same session.
 */
import { contentBadgesToTextElements, type ContentBadge } from '@lumet/core/text-elements'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useStore } from 'jotai'
import { useMemo, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { updateSessionAtom } from '@/atoms/session-writes'
import { EditButton } from '@/components/edit-popover/EditButton'
import { getEditConfig } from '@/components/edit-popover/edit-configs'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { SettingsEditRow } from '@/components/settings/SettingsEditRow'
import { AppShellProvider, useAppShellContext } from '@/contexts/app-shell-context'
import { log } from '../mock-log'
import { MockShell } from '../MockShell'

export default function EditPopoverSample() {
  return (
    <MockShell>
      <WorkingAgent>
        <Buttons />
      </WorkingAgent>
    </MockShell>
  )
}

function Buttons() {
  const { t } = useTranslation()
  return (
    <main className="flex items-start gap-4 p-8">
      <EditPopover
        {...getEditConfig('edit-labels', '/mock', t)}
        trigger={<EditButton aria-label="Labels" />}
        align="start"
      />
      <EditPopover
        {...getEditConfig('add-source', '/mock', t)}
        trigger={<EditButton aria-label="Sources" />}
        align="start"
      />
      <SettingsEditRow
        label="Statuses"
        description="As a row of the settings"
        value="Todo, Done"
        editContext={getEditConfig('edit-statuses', '/mock', t).context}
      />
    </main>
  )
}

/** Answers after two seconds. */
function WorkingAgent({ children }: { children: ReactNode }) {
  const store = useStore()
  const shell = useAppShellContext()
  const value = useMemo(() => {
    // Appends one message to a session. Ids come from the current number of messages, so in an
    // empty session the question gets 0 and the answer 1. A user message turns isProcessing on, an
    // assistant message turns it off.
    const change = (id: string, role: 'user' | 'assistant', content: string, badges: ContentBadge[] = []) =>
      store.set(updateSessionAtom, id, (session: Session | null) => {
        const messages = session?.messages ?? []
        const textElements = contentBadgesToTextElements(content, badges)
        const message = {
          id: `${messages.length}`,
          role,
          content,
          timestamp: Date.now(),
          turnId: 'turn',
          textElements,
        }
        // If the store holds no such session, null goes back unchanged and the message is dropped
        // without an error.
        return session && { ...session, isProcessing: role === 'user', messages: [...messages, message] }
      })
    return {
      ...shell,
      onCreateSession: async (...args: Parameters<typeof shell.onCreateSession>) => {
        const session = await shell.onCreateSession(...args)
        // The session has to be in the store before the caller gets it, since change adds messages
        // just to sessions it finds there.
        store.set(updateSessionAtom, session.id, () => session)
        return session
      },
      // The gaps in the pattern skip the third and fourth arguments; the badges are the fifth.
      onSendMessage: (...[id, text, , , badges]: Parameters<typeof shell.onSendMessage>) => {
        log('onSendMessage', id, text)
        change(id, 'user', text, badges)
        setTimeout(() => change(id, 'assistant', 'There is a new label **Bug** now.'), 2000)
      },
    }
  }, [shell, store])
  return <AppShellProvider value={value}>{children}</AppShellProvider>
}
