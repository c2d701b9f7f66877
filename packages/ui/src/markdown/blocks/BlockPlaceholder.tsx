import { useTranslation } from 'react-i18next'
import { Spinner } from '../../controls/Spinner'
import { cn } from '../../lib/cn'

export interface BlockPlaceholderProps {
  text?: string
  /** Most charts are of one height: what stands below them need not move when they are drawn. */
  isChart?: boolean
}

export function BlockPlaceholder({ text, isChart }: BlockPlaceholderProps) {
  const { t } = useTranslation()
  return (
    <div
      className={cn(
        'flex items-center justify-center gap-2 rounded-lg text-sm text-muted-foreground shadow-thin',
        isChart ? 'h-89' : 'h-40',
      )}
    >
      <Spinner />
      {text ?? t('markdown.drawing')}
    </div>
  )
}
