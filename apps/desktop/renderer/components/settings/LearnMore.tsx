import { BRAND } from '@lumet/shared/config/branding'
import { Button } from '@lumet/ui/controls/Button'
import { useTranslation } from 'react-i18next'

/** Leads to the help pages, where the brand has some. */
export function LearnMore() {
  const { t } = useTranslation()
  const [help] = BRAND.helpMenuLinks
  if (!help) return null
  return (
    <Button
      variant="link"
      className="h-auto self-start p-0"
      onClick={() => void window.desktopApi.openUrl(help.url)}
    >
      {t('common.learnMore')}
    </Button>
  )
}
