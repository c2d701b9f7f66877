import { Maximize2 } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { CopyButton } from '../../controls/CopyButton'
import { IconButton } from '../../controls/IconButton'
import { cn } from '../../lib/cn'
import type { CopySource } from '../../lib/copy-with-sheet'
import { PreviewFrame } from '../../overlays/PreviewFrame'

export interface BlockFrameProps {
  title: string
  subtitle?: string
  copyText?: CopySource
  copyLabel?: string
  /** A file that the whole window can open in its application. */
  filePath?: string
  /** Shown over the whole window; the same as in the text when left out. */
  fullscreen?: ReactNode
  /** A press on it shows it large, too. */
  opensOnClick?: boolean
  className?: string
  children: ReactNode
}

/** What a drawn block stands in: its name, and a way to see it large. */
export function BlockFrame({
  title,
  subtitle,
  copyText,
  copyLabel,
  filePath,
  fullscreen,
  opensOnClick,
  className,
  children,
}: BlockFrameProps) {
  const { t } = useTranslation()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <figure className="overflow-hidden rounded-lg bg-background shadow-thin">
      <figcaption className="flex h-9 items-center gap-2 border-b pr-1 pl-3 text-sm">
        <span className="min-w-0 truncate font-medium">{title}</span>
        {subtitle && <span className="shrink-0 text-xs text-muted-foreground">{subtitle}</span>}
        <span data-search-exclude="true" className="ml-auto flex shrink-0">
          {copyText !== undefined && <CopyButton text={copyText} label={copyLabel} />}
          <IconButton
            icon={Maximize2}
            label={t('common.viewFullscreen')}
            onClick={() => setIsOpen(true)}
            className="text-muted-foreground hover:text-foreground"
          />
        </span>
      </figcaption>
      <div
        className={cn(opensOnClick && 'cursor-zoom-in', className)}
        onClick={opensOnClick ? () => setIsOpen(true) : undefined}
      >
        {children}
      </div>
      <PreviewFrame
        isOpen={isOpen}
        onClose={() => setIsOpen(false)}
        title={title}
        subtitle={subtitle}
        copyText={copyText}
        filePath={filePath}
        className={cn('overflow-hidden', !fullscreen && 'p-4')}
      >
        {fullscreen ?? children}
      </PreviewFrame>
    </figure>
  )
}
