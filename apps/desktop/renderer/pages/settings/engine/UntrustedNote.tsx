import type { OrvanCoreSettingsSnapshot } from '@lumet/shared/dadud/core/engine-settings-types'
import { ShieldAlert } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { WarningStrip } from '@/components/settings/WarningStrip'

/** Shown when the workspace has entries that the engine leaves out of force. */
export function UntrustedNote({
  snapshot: { workspace, workspaceTrusted },
}: {
  snapshot: OrvanCoreSettingsSnapshot
}) {
  const { t } = useTranslation()
  if (workspaceTrusted || workspace.mcpServers.length + workspace.hooks.length === 0) return null
  return <WarningStrip icon={ShieldAlert}>{t('settings.orvan.workspaceNotTrusted')}</WarningStrip>
}
