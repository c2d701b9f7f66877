import { useTranslation } from 'react-i18next'
import { Spinner } from '../../controls/Spinner'

export function BlockPlaceholder({ text }: { text?: string }) {
  const { t } = useTranslation()
  return (
    <div className="flex h-40 items-center justify-center gap-2 rounded-lg text-sm text-muted-foreground shadow-thin">
      <Spinner />
      {text ?? t('markdown.drawing')}
    </div>
  )
}
