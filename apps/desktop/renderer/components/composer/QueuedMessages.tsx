/*
 * Lists the messages that useQueuedMessages returns for the chat, and draws no list when there are
 * none. It holds no state: the chat context gives the session, and the hook the messages. The
 * condition stands inside AnimatePresence, so the list can fold away when the last message leaves.
 * A message of blank text is shown by its files instead: with a.csv and b.png it reads "a.csv,
 * b.png".
 */
import { CornerDownRight } from 'lucide-react'
import { AnimatePresence, motion } from 'motion/react'
import { memo } from 'react'
import { useTranslation } from 'react-i18next'
import { useChat } from '@/contexts/chat-context'
import { useQueuedMessages } from '@/hooks/use-queued-messages'

/** What was sent while the agent still works, and waits for its turn. */
export const QueuedMessages = memo(function QueuedMessages() {
  const { t } = useTranslation()
  const messages = useQueuedMessages(useChat().sessionId)
  return (
    <AnimatePresence initial={false}>
      {messages.length > 0 && (
        <motion.ul
          aria-label={t('chat.queued')}
          initial={{ height: 0, opacity: 0 }}
          animate={{ height: 'auto', opacity: 1 }}
          exit={{ height: 0, opacity: 0 }}
          transition={{ duration: 0.16 }}
          className="overflow-hidden border-b border-border/60 py-1 text-sm text-muted-foreground"
        >
          {messages.map(({ id, content, attachments }) => (
            <li key={id} className="flex items-center gap-2 px-4 py-1">
              <CornerDownRight className="size-3.5 shrink-0" />
              <span className="truncate">
                {content.trim() || attachments?.map(({ name }) => name).join(', ')}
              </span>
            </li>
          ))}
        </motion.ul>
      )}
    </AnimatePresence>
  )
})
