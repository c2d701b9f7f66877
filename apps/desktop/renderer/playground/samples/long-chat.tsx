/*
 * Draws the chat page on top of a generated conversation, so that a long history can be scrolled,
 * searched and changed from a test. The messages are built once when the module loads, and the
 * page gets them only through `getSessionMessages`, which cuts slices out of that array. The
 * session handed to the shell therefore starts with no messages. In the other direction a test
 * works through `window.longChat`, which shares its counter with the messages and its `change`
 * with the mounted page.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useStore } from 'jotai'
import { useRef, type RefObject } from 'react'
import type { ChatDisplayHandle } from '@/atoms/shell-types'
import { useContainerWidth } from '@/hooks/use-container-width'
import { ChatPage } from '@/pages/ChatPage'
import { sessionSearchAtom } from '@/navigation/session-list'
import { updateSessionAtom } from '@/atoms/session-writes'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'

const ID = 'long'

/** Lets a test play the server and the agent. */
export interface LongChat {
  change: (update: (messages: Message[]) => Message[]) => void
  /** How often the text of a message was read, which is at least once for each drawing of it. */
  reads: number
  /** Of the text after `&search=`. */
  search: RefObject<ChatDisplayHandle | null>
}

/**
 * The window holds this very object, so its fields are filled in later by assignment. Replacing
 * the object would leave a test with the old one.
 */
const chat: LongChat = { reads: 0, change: () => {}, search: { current: null } }
Object.assign(window, { longChat: chat })

const query = new URLSearchParams(window.location.search)
const count = Number(query.get('messages') ?? 5000)
const searched = query.get('search') ?? ''
const messages = Array.from({ length: count }, (_, i): Message => {
  const isUser = i % 2 === 0
  const text = isUser ? `Question ${i}` : `Answer ${i}\n\n${'It grew in **every** region. '.repeat(i % 30)}`
  return {
    id: `m${i}`,
    role: isUser ? 'user' : 'assistant',
    timestamp: Date.now() - count + i,
    // Being a getter, this counts every access. Slicing the array keeps it, since the same objects
    // are passed on, but spreading a message would read the text once and leave a plain string
    // that no longer counts.
    get content() {
      chat.reads++
      return text
    },
  }
})

const session: Session = {
  id: ID,
  name: 'A long chat',
  workspaceId: 'ws',
  workspaceName: 'Playground',
  workspaceRootPath: '/mock',
  isProcessing: false,
  messageCount: count,
  messages: [],
}
Object.assign(window.desktopApi, {
  getWindowFocusState: async () => true,
  onWindowFocusChange: () => () => {},
  // Pages run backwards from the end. With 5000 messages and `last` at 100, the first call gives
  // m4900 to m4999 and reports 4900 older ones; asking again with `before` m4900 gives m4800 to
  // m4899. The short wait makes loading visible.
  async getSessionMessages(_id: string, { last = count, before }: { last?: number; before?: string } = {}) {
    await new Promise((resolve) => setTimeout(resolve, 100))
    const end = before ? messages.findIndex(({ id }) => id === before) : count
    const start = Math.max(0, end - last)
    return { ...session, messages: messages.slice(start, end), olderMessageCount: start }
  },
})

function Page() {
  const store = useStore()
  // The store is known only inside the provider, so `change` does nothing until this has rendered.
  // A session that is not in the store stays absent, and a changed one also counts as processing,
  // as if the agent were writing.
  chat.change = (update) =>
    store.set(
      updateSessionAtom,
      ID,
      (held) => held && { ...held, isProcessing: true, messages: update(held.messages) },
    )
  return <ChatPage sessionId={ID} />
}

export default function LongChatSample() {
  const frame = useRef<HTMLDivElement>(null)
  // As long as the hook gives no width or zero, the width of the window decides.
  const isCompactMode = (useContainerWidth(frame) || window.innerWidth) < 768
  return (
    <PlaygroundAppShellProvider
      sessions={[session]}
      prepare={(store) => store.set(sessionSearchAtom, { isActive: searched !== '', query: searched })}
      context={{ isFocusedPanel: true, isCompactMode, chatDisplayRef: chat.search }}
    >
      <div ref={frame} className="flex h-screen flex-col bg-background">
        <Page />
      </div>
    </PlaygroundAppShellProvider>
  )
}
