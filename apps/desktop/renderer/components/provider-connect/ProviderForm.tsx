/*
 * Takes the values for one provider and connects it. Edits go into state and into a kept draft,
 * from which the form starts when it is opened again. On submit, connectProvider answers with a
 * failure, which is shown above the buttons and leaves the values as they are, or with a
 * connection, which ends the draft, shows a toast and is passed to onConnected. Fields and buttons
 * are disabled meanwhile through isBusy.
 */
import type {
  OrvanProviderConnectResult,
  OrvanProviderSummary,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue } from 'jotai'
import { ArrowLeft, Check } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { windowServerUrlAtom } from '@/atoms/window-state'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import {
  connectProvider,
  startProviderForm,
  type ConnectFailure,
  type ProviderFormData,
} from './connect-provider'
import { ErrorBox } from './ErrorBox'
import { ProviderFields } from './ProviderFields'
import { getProviderDescription, getProviderName } from './provider-texts'

interface ProviderFormProps {
  provider: OrvanProviderSummary
  /**
   * Left out where there is no list to return to; the arrow is then not drawn.
   */
  onBackToList?: () => void
  onConnected: (result: OrvanProviderConnectResult) => void | Promise<void>
  onCancel?: () => void
  leadingAction?: ReactNode
  className?: string
}

export function ProviderForm({
  provider,
  onBackToList,
  onConnected,
  onCancel,
  leadingAction,
  className,
}: ProviderFormProps) {
  const { t } = useTranslation()
  // Names the draft by provider and server address, so that the same provider on two servers has
  // two drafts.
  const begunForm = `provider ${provider.id} ${useAtomValue(windowServerUrlAtom)}`
  // The function runs on mount only, and a kept draft goes before fresh values. Showing another
  // provider therefore takes a new instance, which the caller gets through the key.
  const [form, setForm] = useState(
    () => readBegunForm<ProviderFormData>(begunForm) ?? startProviderForm(provider),
  )
  // Holds either a finished text or a textKey, whose other fields serve as values for the
  // translation.
  const [failure, setFailure] = useState<ConnectFailure | null>(null)
  const [isBusy, setIsBusy] = useState(false)

  async function submit(): Promise<void> {
    if (isBusy) return
    setIsBusy(true)
    setFailure(null)
    try {
      const outcome = await connectProvider(window.desktopApi, provider, form)
      // Returns before the draft is forgotten, so the input can be corrected. The finally block
      // still runs and frees the form.
      if ('failure' in outcome) return setFailure(outcome.failure)
      // Done before onConnected, since the caller may take the form away there.
      forgetBegunForm(begunForm)
      const label = outcome.connected.providerLabel ?? provider.label
      // "Another service is connected" would sound as if it were not the one that was asked for.
      const isNamed = provider.id !== 'openai-compatible'
      // For 'openai-compatible' the toast names the address typed, without spaces around it; for
      // others the label from the connection, if there is one, replaces the provider's own.
      const name = isNamed ? getProviderName(t, { ...provider, label }) : form.baseUrl.trim()
      toast.success(t('providerConnect.connectedToast', { provider: name }))
      await onConnected(outcome.connected)
    } finally {
      // Comes after the awaited onConnected, so the form stays locked through the caller's work as
      // well.
      setIsBusy(false)
    }
  }

  return (
    <form
      noValidate
      className={cn('flex animate-rise-in flex-col gap-5', className)}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        void submit()
      }}
    >
      <header className="flex items-start gap-2">
        {onBackToList && (
          <Button
            type="button"
            variant="ghost"
            size="icon-sm"
            aria-label={t('common.backToList')}
            disabled={isBusy}
            onClick={onBackToList}
          >
            <ArrowLeft />
          </Button>
        )}
        <div className="flex min-w-0 flex-col gap-1">
          <h2 className="text-lg font-semibold tracking-tight">{getProviderName(t, provider)}</h2>
          <p className="text-sm text-pretty text-muted-foreground">{getProviderDescription(t, provider)}</p>
        </div>
      </header>
      <fieldset disabled={isBusy} className="contents">
        <ProviderFields
          provider={provider}
          form={form}
          onChange={(changed) => {
            setForm(changed)
            // Takes the changed values from the argument, because form still holds the old ones
            // during this call.
            keepBegunForm(begunForm, changed)
          }}
        />
      </fieldset>
      {failure && <ErrorBox text={'text' in failure ? failure.text : t(failure.textKey, { ...failure })} />}
      <div className="flex items-center gap-2">
        {leadingAction}
        {onCancel && (
          <Button type="button" variant="secondary" className="ml-auto" disabled={isBusy} onClick={onCancel}>
            {t('common.cancel')}
          </Button>
        )}
        <Button type="submit" className={cn(!onCancel && 'ml-auto')} disabled={isBusy}>
          {isBusy ? <Spinner /> : <Check />}
          {t('auth.connect')}
        </Button>
      </div>
    </form>
  )
}
