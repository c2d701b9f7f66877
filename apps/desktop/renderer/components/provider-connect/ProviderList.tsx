/*
 * Draws a menu of providers with one button for each entry of `providers`, in the order given.
 * Nothing is stored here: a click hands the provider's id to `onSelect`, and the parent decides
 * what follows. Names and descriptions go through the translation helpers, which fall back on what
 * the provider says of itself.
 */
import type { OrvanProviderSummary } from '@lumet/shared/dadud/core/engine-settings-types'
import { Button } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { Database, KeyRound } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { getProviderDescription, getProviderName } from './provider-texts'

interface ProviderListProps {
  providers: OrvanProviderSummary[]
  /**
   * Gets the id alone, so the parent has to look up the summary again if it needs more.
   */
  onSelect: (id: string) => void
  /**
   * Without it there is no cancel button, and without `leadingAction` as well the whole bottom row
   * is left out.
   */
  onCancel?: () => void
  /**
   * Covers the big title and its text. The heading of the group below stays either way.
   */
  showHeader: boolean
  /** Stands at the left end of the buttons. */
  leadingAction?: ReactNode
  className?: string
}

export function ProviderList(props: ProviderListProps) {
  const { providers, onSelect, onCancel, showHeader, leadingAction, className } = props
  const { t } = useTranslation()
  // The first provider's button takes the focus on mounting, so the keyboard can start there. A
  // description without content takes no room, because its span hides itself when empty.
  return (
    <div className={cn('flex animate-rise-in flex-col gap-4', className)}>
      {showHeader && (
        <div className="flex flex-col gap-1.5 pr-8">
          <h2 className="text-lg font-semibold tracking-tight">{t('providerConnect.title')}</h2>
          <p className="text-muted-foreground">{t('providerConnect.description')}</p>
        </div>
      )}
      <div className="flex flex-col gap-1">
        <h2 className="flex items-center gap-2 font-medium">
          <Database className="size-4 text-muted-foreground" />
          {t('providerConnect.groups.tavrel.title')}
        </h2>
        <p className="text-sm text-pretty text-muted-foreground">
          {t('providerConnect.groups.tavrel.description')}
        </p>
      </div>
      <div className="flex flex-col gap-2">
        {providers.map((provider, i) => (
          <button
            key={provider.id}
            type="button"
            autoFocus={i === 0}
            onClick={() => onSelect(provider.id)}
            className="flex items-center gap-3 rounded-lg border border-border bg-background px-3.5 py-3 text-left transition-colors hover:bg-muted"
          >
            <KeyRound className="size-4 shrink-0 text-muted-foreground" />
            <span className="min-w-0">
              <span className="block font-medium">{getProviderName(t, provider)}</span>
              <span className="block text-xs text-muted-foreground empty:hidden">
                {getProviderDescription(t, provider)}
              </span>
            </span>
          </button>
        ))}
      </div>
      {(leadingAction || onCancel) && (
        <div className="flex items-center justify-between">
          {leadingAction}
          {onCancel && (
            <Button variant="secondary" className="ml-auto" onClick={onCancel}>
              {t('common.cancel')}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
