/*
 * Shows the popovers and settings rows through which an agent is told to change something, with a
 * scripted agent behind them. `Answering` replaces two functions of the app shell: a created
 * session is put into the store, and a sent message is added to it, followed by a fixed answer.
 * Both writes go through `updateSessionAtom`, so a session must be in the store before its
 * messages can show.
 */
import { contentBadgesToTextElements, type ContentBadge } from '@lumet/core/text-elements'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useStore } from 'jotai'
import { useMemo, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { updateSessionAtom } from '@/atoms/session-writes'
import { EditButton } from '@/components/edit-popover/EditButton'
import { EDIT_CONTEXTS, getEditConfig, type EditContextKey } from '@/components/edit-popover/edit-configs'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { SettingsEditRow } from '@/playground/parts/settings/SettingsEditRow'
import { AppShellProvider, useAppShellContext } from '@/contexts/app-shell-context'
import { log } from '../../mock-log'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'
import { entry } from '../entry'

interface EditPopoverDemoProps {
  context: EditContextKey
  width: number
}

/**
 * The key chosen in the gallery is turned into a full configuration here, with `/mock` standing
 * for the workspace. `width` comes after the spread, so the gallery's value wins.
 */
function EditPopoverDemo({ context, width }: EditPopoverDemoProps) {
  const { t } = useTranslation()
  const config = getEditConfig(context, '/mock', t)
  return <EditPopover {...config} width={width} trigger={<EditButton of={config.displayLabel} />} />
}

/** Answers after two seconds. */
function Answering({ children }: { children: ReactNode }) {
  const store = useStore()
  const shell = useAppShellContext()
  const value = useMemo(() => {
    // Adds one message to a session. The badges matter only for what the user sends; the answer
    // leaves them empty.
    const change = (id: string, role: 'user' | 'assistant', content: string, badges: ContentBadge[] = []) =>
      store.set(updateSessionAtom, id, (session: Session | null) => {
        // A session that the store lacks counts as having no messages, and the update below then
        // returns `null` rather than making one up.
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
        // A user's message starts the processing and the assistant's ends it, so the session is
        // busy just for the wait between them. The arrays and the session are copied, not changed
        // in place.
        return session && { ...session, isProcessing: role === 'user', messages: [...messages, message] }
      })
    // The shell's own functions come first, so that the two below replace theirs and the others
    // stay.
    return {
      ...shell,
      // Waits for the shell's session and stores it before returning, so that a caller who then
      // sends a message finds it there.
      onCreateSession: async (...args: Parameters<typeof shell.onCreateSession>) => {
        const session = await shell.onCreateSession(...args)
        store.set(updateSessionAtom, session.id, () => session)
        return session
      },
      // The two arguments between the text and the badges are skipped, as the scripted answer does
      // not depend on them.
      onSendMessage: (...[id, text, , , badges]: Parameters<typeof shell.onSendMessage>) => {
        log('onSendMessage', id, text)
        change(id, 'user', text, badges)
        setTimeout(() => change(id, 'assistant', 'There is a new label **Bug** now.'), 2000)
      },
    }
  }, [shell, store])
  return <AppShellProvider value={value}>{children}</AppShellProvider>
}

/**
 * The order matters: `Answering` reads the shell from the context that the outer provider
 * supplies.
 */
const WithAgent = ({ children }: { children: ReactNode }) => (
  <PlaygroundAppShellProvider>
    <Answering>{children}</Answering>
  </PlaygroundAppShellProvider>
)

export const agentEditComponents = [
  entry({
    id: 'edit-popover-at-work',
    name: 'EditPopover (At work)',
    category: 'Chat Parts',
    description: 'Each file of the app that an agent can change, with one that answers',
    component: EditPopoverDemo,
    wrapper: WithAgent,
    props: [
      {
        name: 'context',
        control: { type: 'select', options: EDIT_CONTEXTS.map((value) => ({ label: value, value })) },
        defaultValue: 'edit-labels',
      },
      { name: 'width', control: { type: 'number', min: 300 }, defaultValue: 400 },
    ],
    variants: [{ name: 'In a chat of its own', props: { context: 'add-source' } }],
  }),
  entry({
    id: 'settings-edit-row',
    name: 'SettingsEditRow',
    category: 'Chat Parts',
    description: 'A row of the settings whose value an agent changes',
    component: SettingsEditRow,
    wrapper: WithAgent,
    props: [
      { name: 'label', control: { type: 'string' }, defaultValue: 'Statuses' },
      { name: 'description', control: { type: 'string' }, defaultValue: 'What sessions go through' },
      { name: 'value', control: { type: 'string' }, defaultValue: 'Todo, Done' },
    ],
    // The context is an object, which none of the controls can edit, so it is supplied here.
    mockData: () => ({ editContext: { label: 'Statuses', filePath: '/mock/statuses/config.json' } }),
  }),
]
