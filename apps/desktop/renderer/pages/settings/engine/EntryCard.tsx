import type { OrvanEntryScope } from '@lumet/shared/dadud/core/engine-settings-types'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { onFirstClick } from '@lumet/ui/lib/first-click'
import { Settings2, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsCard, SettingsCardContent } from '@/components/settings/SettingsCard'

export interface EntryCardProps {
  title: string
  scope: OrvanEntryScope
  /** Shown behind the scope. */
  facts: (string | undefined)[]
  children?: ReactNode
  isBusy: boolean
  onEdit: () => void
  onRemove: () => void
}

/** One server or hook of the engine. Those of extensions can't be changed here. */
export function EntryCard({ title, scope, facts, children, isBusy, onEdit, onRemove }: EntryCardProps) {
  const { t } = useTranslation()
  const scopeName = scope === 'extension' ? scope : t(`settings.orvan.scope.${SCOPE_KEYS[scope]}`)
  return (
    <SettingsCard>
      <SettingsCardContent className="flex items-start gap-3">
        <div className="min-w-0 flex-1 text-sm">
          <p className="font-medium wrap-anywhere">{title}</p>
          <p className="wrap-anywhere text-muted-foreground">
            {[scopeName, ...facts].filter(Boolean).join(' · ')}
          </p>
          {children}
        </div>
        {scope !== 'extension' && (
          <div className="flex shrink-0 gap-1">
            <IconButton
              icon={Settings2}
              label={t('common.edit')}
              of={title}
              disabled={isBusy}
              onClick={onEdit}
            />
            <IconButton
              icon={Trash2}
              label={t('common.remove')}
              of={title}
              disabled={isBusy}
              onClick={onFirstClick(onRemove)}
              className="text-destructive-text hover:text-destructive-text"
            />
          </div>
        )}
      </SettingsCardContent>
    </SettingsCard>
  )
}

const SCOPE_KEYS = { user: 'user', workspace: 'project' }
