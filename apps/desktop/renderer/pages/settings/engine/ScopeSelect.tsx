/*
 * Offers the two scopes a setting can be saved in, user and workspace, as a select controlled by
 * its caller.
 */
import type { OrvanSettingsScope } from '@lumet/shared/dadud/core/engine-settings-types'
import { useTranslation } from 'react-i18next'
import { SettingsSelect } from '@/components/settings/SettingsSelect'

export interface ScopeSelectProps {
  label?: string
  value: OrvanSettingsScope
  onChange: (scope: OrvanSettingsScope) => void
  className?: string
}

/** Whether something holds for the user everywhere or for the workspace only. */
export function ScopeSelect({ label, value, onChange, className }: ScopeSelectProps) {
  const { t } = useTranslation()
  // The select reports a plain string, and the cast holds because the two options are the only
  // values on offer. The scope 'workspace' is worded as project in the texts.
  return (
    <SettingsSelect
      label={label}
      value={value}
      onValueChange={(scope) => onChange(scope as OrvanSettingsScope)}
      options={[
        { value: 'user', label: t('settings.orvan.scope.user') },
        { value: 'workspace', label: t('settings.orvan.scope.project') },
      ]}
      className={className}
    />
  )
}
