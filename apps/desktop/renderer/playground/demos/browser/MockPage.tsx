/*
 * Fills the pane of a browser that has no web page, with either a card of sample prompts or a grey
 * outline. A prompt chosen on the card goes to tryPrompt, which opens a deep link to a new session
 * if the window's API can open URLs, and writes the text to the clipboard if not.
 */
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { BrowserEmptyStateCard } from '@lumet/ui/browser/BrowserEmptyStateCard'
import type { DesktopApi } from '../../../../transport/desktop-api'
import { EMPTY_STATE_PROMPT_SAMPLES, type BrowserPromptSample } from '@/components/browser/prompt-samples'
import { routes } from '@/navigation/navigate'

export interface EmptyStateProps {
  emptyStateTitle: string
  emptyStateDescription: string
  showExamplePrompts: boolean
  showSafetyHint: boolean
}

/** What a pane shows before its first page. */
export function EmptyState(props: EmptyStateProps) {
  return (
    <BrowserEmptyStateCard<BrowserPromptSample>
      title={props.emptyStateTitle}
      description={props.emptyStateDescription}
      prompts={EMPTY_STATE_PROMPT_SAMPLES}
      showExamplePrompts={props.showExamplePrompts}
      showSafetyHint={props.showSafetyHint}
      onPromptSelect={({ full }) => void tryPrompt(full)}
    />
  )
}

/** Begins a chat with it where there is an app, and copies it elsewhere. */
async function tryPrompt(input: string): Promise<void> {
  // Partial makes openUrl optional for the type checker, which is why it is tested below. The API
  // object itself has to exist, since it is read outside the try.
  const { openUrl } = window.desktopApi as Partial<DesktopApi>
  // Both ways are awaited in here, so a rejection is logged and the caller can drop the promise
  // with void. If openUrl fails, the prompt is not copied instead.
  try {
    if (openUrl) {
      await openUrl(`${DEEP_LINK_SCHEME}://${routes.action.newSession({ input, send: true })}`)
      return
    }
    await navigator.clipboard.writeText(input)
    console.info('[BrowserEmptyState] There is no app to open it in, so the prompt was copied:', input)
  } catch (error) {
    console.warn('[BrowserEmptyState] Failed to open prompt deep link:', error)
  }
}

/** The outline of a web page. */
export function SkeletonPage() {
  // The `*:` classes tint each direct child, and the grid is one of them. Its `bg-transparent!`
  // takes the tint off again, so that its three tiles stand apart.
  return (
    <div className="flex w-full flex-col gap-6 self-start *:rounded-md *:bg-foreground/6" aria-hidden>
      <div className="h-10" />
      <div className="grid grid-cols-3 gap-4 bg-transparent! *:h-24 *:rounded-md *:bg-foreground/6">
        <div />
        <div />
        <div />
      </div>
      <div className="h-3 w-[70%]" />
      <div className="h-3 w-[85%]" />
      <div className="h-3 w-3/5" />
    </div>
  )
}
