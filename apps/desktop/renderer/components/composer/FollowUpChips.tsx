/*
 * Draws a row of chips above the message field, one for each follow-up item of the chat. The items
 * and the function that shows one come from the chat context, so nothing is kept here.
 * FollowUpChips passes each item with its number to FollowUpChip, which offers two ways into the
 * same note: the number shows it without a position, the text with one measured from the button.
 * The list stays inside AnimatePresence, so that it can fold away after the last item goes.
 */
import { shortenForChip } from '@lumet/ui/chat/annotations/follow-ups'
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { AnimatePresence, motion } from 'motion/react'
import { memo, type KeyboardEvent, type MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useChat, type ChatFollowUps, type FollowUpInputItem } from '@/contexts/chat-context'

/**
 * Given for the passage and the note separately, not for the chip as a whole.
 */
const CHIP_LENGTH = 50

/** The user's notes on passages of answers, which go along with the next message. */
export const FollowUpChips = memo(function FollowUpChips() {
  const { items, show } = useChat().followUps
  return (
    <AnimatePresence initial={false}>
      {items.length > 0 && (
        <motion.ul
          initial={{ height: 0, opacity: 0 }}
          animate={{ height: 'auto', opacity: 1 }}
          exit={{ height: 0, opacity: 0 }}
          transition={{ duration: 0.18 }}
          className="flex flex-wrap gap-1.5 overflow-hidden px-3 pt-3"
        >
          {items.map((item, index) => (
            <motion.li
              key={item.id}
              initial={{ opacity: 0, y: 4 }}
              animate={{ opacity: 1, y: 0 }}
              transition={{ duration: 0.16 }}
              className="max-w-full"
            >
              <FollowUpChip item={item} number={item.index ?? index + 1} show={show} />
            </motion.li>
          ))}
        </motion.ul>
      )}
    </AnimatePresence>
  )
})

/**
 * An item without an index of its own gets its place in the list, so the first shows 1. A blank
 * passage or note is replaced by a translated text.
 */
function FollowUpChip({
  item,
  number,
  show,
}: Pick<ChatFollowUps, 'show'> & { item: FollowUpInputItem; number: number }) {
  const { t } = useTranslation()
  const selectedText = t('chat.selectedText')

  // Gives the middle of the button's upper edge, raised by 8 pixels: with left 100, width 60 and
  // top 400 that is x 130, y 392.
  const open = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    const { left, width, top } = currentTarget.getBoundingClientRect()
    show(item, { x: left + width / 2, y: top - 8 })
  }
  const openIndex = (event: MouseEvent | KeyboardEvent) => {
    event.preventDefault()
    event.stopPropagation()
    show(item)
  }

  return (
    <span className="flex h-7 max-w-full items-center gap-1.5 rounded-md bg-foreground/5 pl-1.5 text-xs">
      <Tooltip delayDuration={250}>
        <TooltipTrigger>
          <button
            type="button"
            onMouseDown={(event) => event.preventDefault()}
            onClick={openIndex}
            className="flex h-4.5 min-w-4.5 shrink-0 items-center justify-center rounded-sm bg-background px-1 text-2xs font-medium tabular-nums shadow-thin"
          >
            {number}
          </button>
        </TooltipTrigger>
        <TooltipContent side="top" className="max-w-[420px] whitespace-pre-wrap">
          {item.selectedText.trim() || selectedText}
        </TooltipContent>
      </Tooltip>
      <button type="button" onClick={open} className="h-full min-w-0 truncate pr-2">
        <em className="text-muted-foreground">
          {shortenForChip(item.selectedText.trim() || selectedText, CHIP_LENGTH)}
        </em>
        {' · '}
        {shortenForChip(item.noteLabel.trim() || t('chat.followUp'), CHIP_LENGTH)}
      </button>
    </span>
  )
}
