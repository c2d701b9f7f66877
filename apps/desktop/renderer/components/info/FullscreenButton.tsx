import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import { Maximize2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'

/** Seen while the pointer is over the `group/fullscreen` around it, or the keyboard is on it. */
export function FullscreenButton({ onClick, className }: { onClick: () => void; className?: string }) {
  const { t } = useTranslation()
  return (
    <IconButton
      icon={Maximize2}
      label={t('common.viewFullscreen')}
      onClick={onClick}
      className={cn(
        'bg-background/80 opacity-0 shadow-minimal backdrop-blur-sm transition-opacity group-hover/fullscreen:opacity-100 focus-visible:opacity-100',
        className,
      )}
    />
  )
}
