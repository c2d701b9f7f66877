/*
 * Lets the user choose the global permission mode and, apart from that, the modes that the key
 * cycles through. The first is read and changed through a hook, the second comes from the parent
 * as a list and goes back through `onChange`. A cycle of fewer than two modes is refused: the list
 * stays as it is and an alert shows for a while.
 */
import { PERMISSION_MODE_ORDER, type PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { PERMISSION_MODE_LOOKS } from '@/components/permission-mode/permission-mode-looks'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsMenuSelectRow } from '@/components/settings/SettingsMenuSelect'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { useGlobalPermissionMode } from '@/hooks/use-global-permission-mode'
import { orSayWhyNot } from '@/operations/say-why-not'
import { toggleMode } from './workspace-values'

export interface PermissionModesProps {
  /** Through which one key goes in the message field. */
  enabledModes: PermissionMode[]
  onChange: (modes: PermissionMode[]) => void
}

export function PermissionModes({ enabledModes, onChange }: PermissionModesProps) {
  const { t } = useTranslation()
  const { mode, change } = useGlobalPermissionMode()
  // A count and not a flag, so that a further refusal changes the value and runs the effect again.
  // Its cleanup drops the former timer, and the alert stays for two seconds after the last
  // refusal.
  const [refusals, setRefusals] = useState(0)
  useEffect(() => {
    if (refusals === 0) return
    const timer = setTimeout(() => setRefusals(0), 2000)
    return () => clearTimeout(timer)
  }, [refusals])

  // Serves the menu and the switches alike, so both list the modes in the same order.
  const options = PERMISSION_MODE_ORDER.map((mode) => ({
    value: mode,
    label: t(PERMISSION_MODE_LOOKS[mode].nameKey),
    description: t(PERMISSION_MODE_LOOKS[mode].descriptionKey),
  }))
  const toggle = (mode: PermissionMode, isOn: boolean) => {
    const modes = toggleMode(enabledModes, mode, isOn)
    // With ['safe', 'ask'], switching 'ask' off would leave one mode. `onChange` isn't called
    // then, and the switch, drawn from `enabledModes`, stays on.
    if (modes.length < 2) {
      setRefusals((count) => count + 1)
      return
    }
    // A change that goes through takes the alert away at once.
    setRefusals(0)
    onChange(modes)
  }

  return (
    <>
      <SettingsSection title={t('settings.workspace.permissionsSection')}>
        <SettingsCard>
          <SettingsMenuSelectRow
            label={t('settings.orvan.general.toolApprovalMode')}
            description={t('settings.orvan.general.toolApprovalModeDesc')}
            value={mode}
            onValueChange={(mode) =>
              void orSayWhyNot(change(mode as PermissionMode), 'toast.settingNotSaved')
            }
            options={options}
          />
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title={t('settings.workspace.modeCycling')}
        description={t('settings.workspace.modeCyclingDesc')}
      >
        <SettingsCard>
          {options.map(({ value, label, description }) => (
            <SettingsToggle
              key={value}
              label={label}
              description={description}
              checked={enabledModes.includes(value)}
              onCheckedChange={(isOn) => toggle(value, isOn)}
            />
          ))}
        </SettingsCard>
        {refusals > 0 && (
          <p role="alert" className="px-1 text-sm text-destructive-text">
            {t('settings.workspace.atLeast2Modes')}
          </p>
        )}
      </SettingsSection>
    </>
  )
}
