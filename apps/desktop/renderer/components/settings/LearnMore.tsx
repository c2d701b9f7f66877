import { Button } from '@lumet/ui/controls/Button'
import { useTranslation } from 'react-i18next'
import { getDocUrl, type DocFeature } from '@/lib/doc-url'
import { openOutside } from '@/operations/open-url'

/** Leads to what the help tells about the feature, where the brand has help. */
export function LearnMore({ feature }: { feature: DocFeature }) {
  const { t } = useTranslation()
  const url = getDocUrl(feature)
  if (!url) return null
  return (
    <Button variant="link" className="h-auto self-start p-0" onClick={() => openOutside(url)}>
      {t('common.learnMore')}
    </Button>
  )
}
