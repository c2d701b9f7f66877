import { cn } from '@lumet/ui/lib/cn'
import { AnimatePresence, motion, useIsPresent } from 'motion/react'
import { useLayoutEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { FreeFormInput } from '@/components/composer/FreeFormInput'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useChat } from '@/contexts/chat-context'
import { useSessionField } from '@/hooks/use-session-field'
import type { StructuredInputState, StructuredResponse } from './structured-input'
import { StructuredInput } from './StructuredInput'
import { useHeightTransition } from './use-height-transition'

export interface InputContainerProps {
  /** While there is one, its card stands in the composer's place. */
  request: StructuredInputState | undefined
  onResponse: (response: StructuredResponse) => unknown
}

export function InputContainer({ request, onResponse }: InputContainerProps) {
  const { sessionId, isCompact } = useChat()
  const frame = useRef<HTMLDivElement>(null)
  const isPanelFocused = useAppShellContext().isFocusedPanel !== false
  const isProcessing = useSessionField(sessionId, 'isProcessing') === true
  const content = request ? `structured-${request.type}` : 'freeform'
  useHeightTransition(frame, `${content} ${isCompact && isProcessing}`)
  const onKeyDown = useTypingOn()
  const onKeyDownCapture = useWritingOn()
  return (
    <div
      ref={frame}
      onKeyDown={onKeyDown}
      onKeyDownCapture={onKeyDownCapture}
      className={cn(
        'relative flex flex-col justify-end overflow-hidden rounded-[16px] bg-input [interpolate-size:allow-keywords]',
        isPanelFocused ? 'shadow-middle' : 'shadow-minimal',
      )}
    >
      <AnimatePresence initial={false}>
        <FadingContent key={content}>
          {request ? (
            <RequestCard key={request.data.requestId} request={request} onResponse={onResponse} />
          ) : (
            <FreeFormInput />
          )}
        </FadingContent>
      </AnimatePresence>
    </div>
  )
}

/** A longer pause, and the user has seen the card. */
const TYPING_MS = 600

/** A card that comes in the middle of a word takes the focus: the rest of what is typed goes into the draft. */
function useTypingOn(): (event: KeyboardEvent) => void {
  const { draft } = useChat()
  const last = useRef(-Infinity)
  return (event) => {
    const { key, target, timeStamp, nativeEvent } = event
    if (key.length > 1 || event.ctrlKey || event.metaKey || event.altKey || nativeEvent.isComposing) return
    const { isContentEditable: isInComposer } = target as HTMLElement
    const goesOn = (target as Element).matches('[data-request]') && timeStamp - last.current <= TYPING_MS
    // What was begun in a field of another card may be a password.
    if (!isInComposer && !goesOn) return
    last.current = timeStamp
    if (isInComposer) return
    // Space would scroll.
    event.preventDefault()
    draft.setText(draft.getText() + key)
  }
}

/**
 * An answer that is being written when somebody else gives one goes on in the composer. Enter still begins a line there:
 * half of it must not be sent.
 */
function useWritingOn(): (event: KeyboardEvent) => void {
  const last = useRef(-Infinity)
  return (event) => {
    const { key, target, timeStamp } = event
    const isInComposer = (target as HTMLElement).isContentEditable
    const goesOn = isInComposer && timeStamp - last.current <= TYPING_MS
    last.current = goesOn || (target as Element).matches('textarea') ? timeStamp : -Infinity
    // The field itself breaks the line.
    if (goesOn && key === 'Enter') event.stopPropagation()
  }
}

/** What goes fades out behind what comes, and no longer takes any room. */
function FadingContent({ children }: { children: ReactNode }) {
  const isPresent = useIsPresent()
  return (
    <motion.div
      initial={{ opacity: 0 }}
      animate={{ opacity: 1 }}
      exit={{ opacity: 0 }}
      transition={{ duration: 0.25, ease: [0.4, 0, 0.2, 1] }}
      inert={!isPresent}
      className={isPresent ? undefined : 'absolute inset-x-0 bottom-0'}
    >
      {children}
    </motion.div>
  )
}

interface RequestCardProps {
  request: StructuredInputState
  onResponse: (response: StructuredResponse) => unknown
}

/** Keeps the height that the card begins with, whatever one chooses or writes in it; a hidden copy tells it. */
function RequestCard({ request, onResponse }: RequestCardProps) {
  const copy = useRef<HTMLDivElement>(null)
  const [height, setHeight] = useState<number>()
  useLayoutEffect(() => {
    // A part of a pixel less, and the card could be scrolled.
    const measure = () => setHeight(Math.ceil(copy.current!.getBoundingClientRect().height))
    const observer = new ResizeObserver(measure)
    observer.observe(copy.current!)
    measure()
    return () => observer.disconnect()
  }, [])
  return (
    <div className="relative flex max-h-[70dvh] flex-col" style={{ height }}>
      <StructuredInput state={request} onResponse={onResponse} />
      <div ref={copy} inert className="invisible absolute inset-x-0 top-0">
        <StructuredInput state={request} onResponse={() => {}} />
      </div>
    </div>
  )
}
