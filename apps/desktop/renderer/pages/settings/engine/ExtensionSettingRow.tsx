/*
 * Shows one setting of an extension with its description, its variable, a choice of scope and a
 * field for the value. Scope and text are local state, filled from the setting and filled again
 * when the stored scope or value changes. Submitting passes both to onSave, whose boolean answer
 * decides whether a secret is wiped from the field.
 */
import type {
  OrvanExtensionSetting,
  OrvanSettingsScope,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Input } from '@lumet/ui/controls/Input'
import { Save } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsCardContent } from '@/components/settings/SettingsCard'
import { ScopeSelect } from './ScopeSelect'

export interface ExtensionSettingRowProps {
  setting: OrvanExtensionSetting
  isBusy: boolean
  onSave: (scope: OrvanSettingsScope, value: string) => Promise<boolean>
}

/** A secret never gets into the field again once it is stored. */
const readValue = ({ sensitive, effectiveValue }: OrvanExtensionSetting) => {
  if (sensitive || effectiveValue == null) return ''
  // The field needs text, so other values are shown as JSON: false becomes 'false', and a list
  // ['a'] becomes '["a"]'.
  return typeof effectiveValue === 'string' ? effectiveValue : JSON.stringify(effectiveValue)
}

export function ExtensionSettingRow({ setting, isBusy, onSave }: ExtensionSettingRowProps) {
  const { t } = useTranslation()
  const { name, description, envVar, sensitive, effectiveScope = 'user' } = setting
  // Being a string, this compares by value in the effect below. A new snapshot with the same
  // content therefore doesn't reset the field.
  const stored = readValue(setting)
  const [scope, setScope] = useState<OrvanSettingsScope>(effectiveScope)
  const [value, setValue] = useState(stored)
  // Only a change of this setting: what is typed here outlasts that another row is saved.
  useEffect(() => {
    setScope(effectiveScope)
    setValue(stored)
  }, [effectiveScope, stored])
  const save = async () => {
    // For a secret, stored is '' before and after saving, so the effect can't be relied on to
    // empty the field. After a failed save the typed text stays for another try.
    if ((await onSave(scope, value)) && sensitive) setValue('')
  }
  // The value of a secret isn't shown, so these two flags are what tells the user, through the
  // placeholder, that one exists.
  const isStored = sensitive && (setting.hasUserValue || setting.hasWorkspaceValue)
  return (
    <SettingsCardContent className="flex flex-col gap-2">
      <div className="flex items-start gap-4 text-sm">
        <div className="min-w-0 flex-1">
          <p className="font-medium">{name}</p>
          <p className="text-muted-foreground">{description}</p>
          <p className="font-mono text-xs text-faint-foreground">{envVar}</p>
        </div>
        <ScopeSelect value={scope} onChange={setScope} className="w-48 shrink-0" />
      </div>
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          event.preventDefault()
          void save()
        }}
      >
        <Input
          aria-label={name}
          type={sensitive ? 'password' : 'text'}
          autoComplete="off"
          value={value}
          onChange={(event) => setValue(event.target.value)}
          placeholder={t(
            isStored ? 'settings.orvan.extensions.storedSecurely' : 'settings.orvan.extensions.value',
          )}
        />
        <IconButton
          icon={Save}
          type="submit"
          variant="outline"
          size="icon"
          label={t('common.save')}
          disabled={isBusy || (sensitive && !value)}
        />
      </form>
    </SettingsCardContent>
  )
}
