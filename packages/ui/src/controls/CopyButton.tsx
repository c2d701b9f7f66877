import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { IconButton } from './IconButton'

export interface CopyButtonProps {
  text: string | (() => string)
  /** What is copied, when "Copy" doesn't say enough. */
  label?: string
  /** Copies in place of the button. */
  onCopy?: (text: string) => void
  className?: string
}

export function CopyButton({ text, label, onCopy, className }: CopyButtonProps) {
  const { t } = useTranslation()
  const [isCopied, setIsCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setIsCopied(false), 1500)
    return () => clearTimeout(timer)
  }, [isCopied])
  const copy = async () => {
    const copied = typeof text === 'string' ? text : text()
    if (onCopy) onCopy(copied)
    else await navigator.clipboard.writeText(copied)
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
