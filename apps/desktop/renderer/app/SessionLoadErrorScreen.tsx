/*
 * Tells the user that the sessions could not be loaded, shows the message as it was given and
 * offers another try. It keeps no state of its own: ReadyWindow shows it in place of the shell
 * while sessionLoadErrorAtom is not null, and onRetry loads the sessions again.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useTranslation } from 'react-i18next'

export function SessionLoadErrorScreen({ message, onRetry }: { message: string; onRetry: () => void }) {
  const { t } = useTranslation()
  return (
    <div className="flex h-full items-center justify-center p-6">
      <div
        role="alert"
        className="flex w-full max-w-md flex-col gap-3 rounded-xl bg-background p-6 shadow-middle"
      >
        <h1 className="text-base font-medium">{t('errors.failedToLoadSessions')}</h1>
        <p className="text-sm text-muted-foreground">{t('errors.failedToLoadSessionsDesc')}</p>
        <p className="max-h-40 overflow-auto rounded-md bg-foreground/5 p-3 font-mono text-xs wrap-anywhere select-text">
          {message}
        </p>
        <Button className="self-end" onClick={onRetry}>
          {t('errors.retryLoadingSessions')}
        </Button>
      </div>
    </div>
  )
}
