/*
 * Draws a centred alert that takes the place of a chat, and builds the loading failure on it: a
 * translated title, the error text as it was handed in, and a button that tries again.
 */
import { Button } from '@lumet/ui/controls/Button'
import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useRetryOnReconnect } from '@/hooks/use-retry-on-reconnect'

/** In place of a chat that can't be shown. */
export function ChatNotice({ title, children }: { title: string; children?: ReactNode }) {
  return (
    <div role="alert" className="m-auto flex max-w-md flex-col items-center gap-3 p-6 text-center text-sm">
      <CircleAlert className="size-6 text-muted-foreground" />
      <p className="text-base font-medium">{title}</p>
      {children}
    </div>
  )
}

/** Says why the messages can't be had. */
export function LoadingFailure({ error, retry }: { error: string; retry: () => void }) {
  const { t } = useTranslation()
  // The hook gets the same function as the button, so both ways start the same attempt. It is
  // called from here and thus works only while the failure is on the screen.
  useRetryOnReconnect(true, retry)
  return (
    <ChatNotice title={t('common.errorLoadingContent')}>
      <p className="wrap-anywhere text-muted-foreground">{error}</p>
      <Button onClick={retry}>{t('common.retry')}</Button>
    </ChatNotice>
  )
}
