import type { OrvanCoreSettingsSnapshot } from '@lumet/shared/dadud/core/engine-settings-types'
import { Button } from '@lumet/ui/controls/Button'
import { Plus, ShieldAlert } from 'lucide-react'
import { Children, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { WarningStrip } from '@/components/settings/WarningStrip'
import { EmptyState } from './EmptyState'

interface EntriesSectionProps {
  /** What the keys of its texts begin with, and what they call an entry. */
  texts: [keys: string, entry: 'Server' | 'Hook']
  snapshot: OrvanCoreSettingsSnapshot
  onAdd: () => void
  /** A card for each entry. */
  children: ReactNode
}

/** The servers or hooks of the engine, and the way to a new one. */
export function EntriesSection({ texts: [keys, entry], snapshot, onAdd, children }: EntriesSectionProps) {
  const { t } = useTranslation()
  const { workspace, workspaceTrusted } = snapshot
  const isLeftOutOfForce = !workspaceTrusted && workspace.mcpServers.length + workspace.hooks.length > 0
  return (
    <SettingsSection
      title={t(`${keys}.configured${entry}s`)}
      description={t(`${keys}.configured${entry}sDesc`)}
      action={
        <Button size="sm" variant="outline" onClick={onAdd}>
          <Plus />
          {t(`${keys}.add${entry}`)}
        </Button>
      }
    >
      {isLeftOutOfForce && (
        <WarningStrip icon={ShieldAlert}>{t('settings.orvan.workspaceNotTrusted')}</WarningStrip>
      )}
      {Children.count(children) === 0 && (
        <EmptyState title={t(`${keys}.no${entry}sTitle`)} description={t(`${keys}.no${entry}sDesc`)} />
      )}
      {children}
    </SettingsSection>
  )
}
