/*
 * Renders the small lines between messages: a text behind a spinner, and a labelled divider.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'

export function StatusMessage({ content }: { content: string }) {
  return (
    <p className="flex items-center gap-2 text-sm text-muted-foreground">
      <SpinnerSlot />
      {content}
    </p>
  )
}

/**
 * Has a fixed size and does not shrink, so the text after it starts at the same place however long
 * it is.
 */
export function SpinnerSlot() {
  return (
    <span className="grid size-5 shrink-0 place-items-center">
      <Spinner />
    </span>
  )
}

/** Where the conversation was cut down to its sum. */
export function CompactionDivider({ label = 'Conversation Compacted' }: { label?: string }) {
  // Both rules grow equally, which keeps a label of any length in the middle.
  return (
    <div role="separator" className="my-8 flex w-full items-center gap-3">
      <span className="h-px flex-1 bg-border" />
      <span className="text-xs text-muted-foreground select-none">{label}</span>
      <span className="h-px flex-1 bg-border" />
    </div>
  )
}
