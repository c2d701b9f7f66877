/*
 * Renders four composers, each bound to a session by its id, and prints below each one what it was
 * told to send. The shell provider receives the sessions and fills the skill and source atoms,
 * while a chat provider gives each composer its own send function and follow-ups. The filled
 * composer also gets a draft and attachments, which are written through the shell context after
 * mounting. Session ids must match between the list and the elements below.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { useEffect, useMemo, useState } from 'react'
import { skillsAtom, sourcesAtom } from '@/atoms/page-cells'
import { FreeFormInput } from '@/components/composer/FreeFormInput'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { ChatProvider, type FollowUpInputItem } from '@/contexts/chat-context'
import { PLAYGROUND_WORKSPACE_ID } from '../mock-messaging'
import { mockSkills, mockSources, sampleImageAttachment, samplePdfAttachment } from '../mock-records'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'

const queued: Message[] = [
  { id: 'q1', role: 'user', content: 'And then compare it with last year.', timestamp: 1, isQueued: true },
]

const followUps = [
  {
    id: 'f1',
    selectedText: '1.9 million',
    noteLabel: 'Is that with taxes?',
  },
  { id: 'f2', selectedText: 'rose in March', noteLabel: '' },
]

const attachments: FileAttachment[] = [sampleImageAttachment, samplePdfAttachment]
/**
 * Mixes a source mention with a file mention whose path contains a space, and ends in a space so
 * that typing can go on.
 */
const draft = 'Compare [source:github-api] with [file:reports/2026 plan.md] and '

/**
 * Makes an idle session without messages; the fields are spread last and override these defaults.
 */
const chat = (id: string, fields: Partial<Session> = {}): Session => ({
  id,
  workspaceId: PLAYGROUND_WORKSPACE_ID,
  workspaceName: 'Playground',
  workspaceRootPath: '/mock',
  isProcessing: false,
  messages: [],
  ...fields,
})
/**
 * With the window of 200,000 added below, the 159,000 input tokens come to 79.5 percent of it.
 */
const tokenUsage = { inputTokens: 159_000, outputTokens: 0, totalTokens: 0, contextTokens: 0, costUsd: 0 }
const sessions = [
  chat('empty', { workingDirectory: '/home/me/shop' }),
  chat('full', {
    isProcessing: true,
    messages: queued,
    workingDirectory: '/home/me/shop',
    tokenUsage: { ...tokenUsage, contextWindow: 200_000 },
  }),
  chat('compact'),
  chat('compact at work', { isProcessing: true, llmConnection: 'gone' }),
]

/** Composers of several chats, each with what it was told to send. */
export default function ComposerSample() {
  return (
    <PlaygroundAppShellProvider
      sessions={sessions}
      prepare={(store) => {
        // The mentions in the draft and the menus need records to refer to, so the store is filled
        // through the provider's prepare step.
        store.set(skillsAtom, mockSkills)
        store.set(sourcesAtom, mockSources)
      }}
      context={{ isFocusedPanel: true }}
    >
      <TooltipProvider>
        <main className="mx-auto flex max-w-[760px] flex-col gap-6 p-6">
          <Chat sessionId="empty" />
          <FilledChat />
          <div className="grid max-w-[360px] gap-4">
            <Chat sessionId="compact" isCompact />
            <Chat sessionId="compact at work" isCompact />
          </div>
        </main>
      </TooltipProvider>
    </PlaygroundAppShellProvider>
  )
}

/**
 * A component of its own because useAppShellContext has to be called below the provider that
 * ComposerSample renders.
 */
function FilledChat() {
  const { onInputChange, onAttachmentsChange } = useAppShellContext()
  // Writes into the shell's state, which must not happen during render. It runs after mounting and
  // again if one of the callbacks changes identity, which would put the draft and the attachments
  // back.
  useEffect(() => {
    onInputChange('full', draft)
    onAttachmentsChange('full', attachments)
  }, [onInputChange, onAttachmentsChange])
  return <Chat sessionId="full" items={followUps} />
}

interface ChatProps {
  sessionId: string
  items?: FollowUpInputItem[]
  isCompact?: boolean
}

/**
 * One shared empty list as the default. A literal [] in the parameter list would be new on each
 * render and would defeat the useMemo on items.
 */
const NO_ITEMS: FollowUpInputItem[] = []

function Chat({ sessionId, items = NO_ITEMS, isCompact }: ChatProps) {
  const [said, setSaid] = useState<string[]>([])
  // The outer function is a lazy initializer that React calls for the first state, and its result
  // is the send function. That keeps one identity for the life of the component; it needs no newer
  // values, since setSaid is stable and the log is updated from its previous value.
  const [sendMessage] = useState(() => (text: string, files?: FileAttachment[], skills?: string[]) => {
    // Attachments are reduced to their names. An argument that was left out stays undefined and
    // joins as nothing, so a send of just "Hi" logs submit "Hi" and two trailing spaces.
    const args = [text, files?.map(({ name }) => name), skills].map((arg) => JSON.stringify(arg))
    setSaid((all) => [...all, `submit ${args.join(' ')}`])
  })
  const followUps = useMemo(() => ({ items, show: () => {} }), [items])
  return (
    <section aria-label={sessionId}>
      <ChatProvider
        sessionId={sessionId}
        sendMessage={sendMessage}
        followUps={followUps}
        isCompact={isCompact}
      >
        <div className="rounded-[16px] bg-input shadow-middle">
          <FreeFormInput />
        </div>
      </ChatProvider>
      <output className="block px-4 pt-1 text-xs whitespace-pre-wrap text-faint-foreground">
        {said.join('\n')}
      </output>
    </section>
  )
}
