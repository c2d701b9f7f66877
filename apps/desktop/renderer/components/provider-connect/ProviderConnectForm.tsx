/*
 * Leads from loading the providers to connecting one of them. It shows one view at a time: an
 * error with a retry button, a spinner, the list of providers, or the form of the chosen one. The
 * choice is kept here as an id, while the values typed belong to ProviderForm.
 */
import type {
  OrvanProviderConnectResult,
  OrvanProviderSummary,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { useCallback, useEffect, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { ErrorBox } from './ErrorBox'
import { ProviderForm } from './ProviderForm'
import { ProviderList } from './ProviderList'

export interface ProviderConnectFormProps {
  /** The form stays busy until it is done. */
  onConnected: (result: OrvanProviderConnectResult) => void | Promise<void>
  onCancel?: () => void
  /**
   * Reaches the list only; ProviderForm draws its header in any case.
   */
  showHeader?: boolean
  className?: string
  /** Stands at the left end of the first view's buttons. */
  renderLeadingAction?: () => ReactNode
}

/** Has the engine use the models of an endpoint, which the user names with a key. */
export function ProviderConnectForm({
  onConnected,
  onCancel,
  showHeader = true,
  className,
  renderLeadingAction,
}: ProviderConnectFormProps) {
  const { t } = useTranslation()
  const { providers, loadError, load } = useProviders()
  const [selectedId, setSelectedId] = useState<string | null>(null)

  // Compared with null because an error's message can be empty: '' still counts as a failure and
  // gets the general text.
  if (loadError !== null) {
    return (
      <div className={cn('flex flex-col gap-4', className)}>
        <ErrorBox text={loadError || t('providerConnect.loadFailed')} />
        <div className="flex items-center justify-between gap-2">
          {renderLeadingAction?.()}
          <Button className="ml-auto" onClick={load}>
            {t('common.retry')}
          </Button>
        </div>
      </div>
    )
  }
  // Null means that no answer has come yet. An empty array goes on to the list.
  if (!providers) {
    return (
      <div
        role="status"
        className={cn('flex items-center justify-center gap-2 py-16 text-muted-foreground', className)}
      >
        <Spinner />
        {t('common.loading')}
      </div>
    )
  }

  // A single provider is chosen without asking, and its form then gets no way back to a list. With
  // several, selectedId starts as null, nothing is found, and the list shows.
  const only = providers.length === 1 ? providers[0] : undefined
  const selected = only ?? providers.find(({ id }) => id === selectedId)
  if (!selected) {
    return (
      <ProviderList
        providers={providers}
        onSelect={setSelectedId}
        onCancel={onCancel}
        showHeader={showHeader}
        leadingAction={renderLeadingAction?.()}
        className={className}
      />
    )
  }
  // The key gives each provider a form of its own. ProviderForm reads its first values only on
  // mount, so without the key it could keep those of another provider.
  return (
    <ProviderForm
      key={selected.id}
      provider={selected}
      onBackToList={only ? undefined : () => setSelectedId(null)}
      onConnected={onConnected}
      onCancel={onCancel}
      // There is one way back at a time.
      leadingAction={only && renderLeadingAction?.()}
      className={className}
    />
  )
}

/** Of all that the engine could use, those that belong to the warehouse. */
function useProviders() {
  const [providers, setProviders] = useState<OrvanProviderSummary[] | null>(null)
  const [loadError, setLoadError] = useState<string | null>(null)
  // Runs on mount and again for each retry. Clearing the error first brings the spinner back, as
  // providers is still null after a failure. The empty dependency list keeps the function the
  // same, so the effect below does not load again on each render.
  const load = useCallback(() => {
    setLoadError(null)
    window.desktopApi.listOrvanProviders().then(
      (catalog) => setProviders(catalog.providers.filter(({ uiGroup }) => uiGroup === 'tavrel')),
      (error: Error) => setLoadError(error.message),
    )
  }, [])
  useEffect(load, [load])
  return { providers, loadError, load }
}
