/*
 * Renders one markdown answer in a bubble that takes up at most 80 % of the width, inside a
 * provider of its own for the collapsible sections.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import { CollapsibleMarkdownProvider } from '@lumet/ui/markdown/collapsible-sections'
import { Markdown } from '@lumet/ui/markdown/Markdown'
import { SquareArrowOutUpRight } from 'lucide-react'

/** An answer by itself, without the steps that led to it. */
export function AssistantMessage({ content }: { content: string }) {
  // The button is hidden by opacity alone, so it can still be reached with the keyboard, and focus
  // shows it just as hovering does.
  return (
    <div className="flex w-full justify-start">
      <div className="group relative max-w-[80%] rounded-xl bg-background px-4 py-3 text-sm shadow-minimal">
        <IconButton
          icon={SquareArrowOutUpRight}
          label="Open in new window"
          className="absolute top-1 right-1 opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
        />
        <CollapsibleMarkdownProvider>
          <Markdown mode="minimal" collapsible>
            {content}
          </Markdown>
        </CollapsibleMarkdownProvider>
      </div>
    </div>
  )
}
