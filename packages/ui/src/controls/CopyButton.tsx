/*
 * Draws an icon button that copies a text and then shows a tick for 1.5 seconds. A source given as
 * a function is called at the press, so its text is made only when needed.
 */
import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { copyWithSheet, type CopySource } from '../lib/copy-with-sheet'
import { IconButton } from './IconButton'

export interface CopyButtonProps {
  text: CopySource
  /** What is copied, when "Copy" doesn't say enough. */
  label?: string
  /** Copies in place of the button. */
  onCopy?: (text: string) => void
  className?: string
}

export function CopyButton({ text, label, onCopy, className }: CopyButtonProps) {
  const { t } = useTranslation()
  const [isCopied, setIsCopied] = useState(false)
  // Another copy within the 1500 ms leaves the state true, so the timer isn't restarted. The
  // cleanup stops it on unmount.
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setIsCopied(false), 1500)
    return () => clearTimeout(timer)
  }, [isCopied])
  const copy = async () => {
    const made = typeof text === 'string' ? text : text()
    const copied = typeof made === 'string' ? { text: made } : made
    // `onCopy` gets the text alone and isn't awaited; a rejected `copyWithSheet` skips the tick.
    if (onCopy) onCopy(copied.text)
    else await copyWithSheet(copied)
    setIsCopied(true)
  }
  return (
    <IconButton
      icon={isCopied ? Check : Copy}
      label={isCopied ? t('common.copied') : (label ?? t('common.copy'))}
      onClick={() => void copy()}
      className={cn('text-muted-foreground hover:text-foreground', className)}
    />
  )
}
