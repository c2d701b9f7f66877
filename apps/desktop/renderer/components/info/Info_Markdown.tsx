/*
 * Renders markdown in a box that scrolls once it reaches its height limit, with an optional
 * enlarged view. The same source text feeds both; the button in the corner opens the overlay, and
 * the overlay's close callback resets the flag held here.
 */
import { cn } from '@lumet/ui/lib/cn'
import { Markdown } from '@lumet/ui/markdown/Markdown'
import { DocumentFormattedMarkdownOverlay } from '@lumet/ui/overlays/DocumentFormattedMarkdownOverlay'
import { useState } from 'react'
import { FullscreenButton } from './FullscreenButton'

export interface Info_MarkdownProps {
  /** The text. */
  children: string
  /** In pixels; the text scrolls within. */
  maxHeight?: number
  mode?: 'minimal' | 'full'
  /**
   * Without it neither the button nor the overlay is mounted.
   */
  fullscreen?: boolean
}

/**
 * The extra right padding with fullscreen keeps the text, and buttons inside it, clear of the
 * floating one.
 */
export function Info_Markdown({ children, maxHeight, mode = 'minimal', fullscreen }: Info_MarkdownProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <div className="group/fullscreen relative">
      {/* A block of code has a button of its own in its corner. */}
      <div className={cn('overflow-y-auto px-4 py-3 text-sm', fullscreen && 'pr-10')} style={{ maxHeight }}>
        <Markdown mode={mode}>{children}</Markdown>
      </div>
      {fullscreen && (
        <>
          <FullscreenButton className="absolute top-2 right-2" onClick={() => setOpen(true)} />
          <DocumentFormattedMarkdownOverlay
            content={children}
            isOpen={isOpen}
            onClose={() => setOpen(false)}
          />
        </>
      )}
    </div>
  )
}
