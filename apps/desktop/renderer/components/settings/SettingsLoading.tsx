import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { CircleAlert } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useRetryOnReconnect } from '@/hooks/use-retry-on-reconnect'
import { SettingsCard, SettingsCardContent } from './SettingsCard'

/**
 * Stands in the place of settings that are not read yet, or could not be. Controls with made-up values must not stand
 * there: a change would write them over the stored ones.
 */
export function SettingsLoading({ error, onRetry }: { error?: string; onRetry: () => void }) {
  const { t } = useTranslation()
  useRetryOnReconnect(error !== undefined, onRetry)
  if (!error) return <Spinner className="mx-auto my-12 text-xl text-muted-foreground" />
  return (
    <SettingsCard>
      <SettingsCardContent className="flex items-start gap-3">
        <CircleAlert className="mt-0.5 size-4 shrink-0 text-destructive-text" />
        <div role="alert" className="min-w-0 flex-1 text-sm">
          <p className="font-medium">{t('settings.notLoaded')}</p>
          <p className="wrap-anywhere text-muted-foreground">{error}</p>
        </div>
        <Button variant="outline" size="sm" onClick={onRetry}>
          {t('common.retry')}
        </Button>
      </SettingsCardContent>
    </SettingsCard>
  )
}
