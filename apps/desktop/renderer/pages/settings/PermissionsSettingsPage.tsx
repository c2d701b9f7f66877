/*
 * Edits the permission rules of the user and of the workspace, and shows the merged rules below
 * them. `usePermissionRules` supplies the settings and the state of loading and saving; the page
 * itself keeps just the picked rule type. That type decides which list of each scope is shown and
 * which one `change` is told to alter. An edit is passed as a function from the old list to the
 * new one.
 */
import type {
  OrvanPermissionRuleType,
  OrvanSettingsScope,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { ShieldAlert } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsSegmentedControl } from '@/components/settings/SettingsSegmentedControl'
import { WarningStrip } from '@/components/settings/WarningStrip'
import { AboutPermissions } from './permissions/AboutPermissions'
import { EffectiveRules, RULE_TYPES } from './permissions/EffectiveRules'
import { RuleScopeCard } from './permissions/RuleScopeCard'
import { splitRules } from './permissions/split-rules'
import { usePermissionRules } from './permissions/use-permission-rules'

/**
 * Gives the order of the cards, and the keys by which `settings` is read for each of them.
 */
const SCOPES: OrvanSettingsScope[] = ['user', 'workspace']

/** What the agent does without asking, and what it never does. */
export function PermissionsSettingsPage() {
  const { t } = useTranslation()
  const { settings, loadError, reload, saveError, savingScope, change } = usePermissionRules()
  const [type, setType] = useState<OrvanPermissionRuleType>('allow')
  // With `A` and `B` allowed in the workspace and just `A` in the merged list, `B` makes this
  // true. It is undefined before loading and false when the workspace allows nothing, and both
  // keep the warning hidden.
  const isLeftOutOfForce = settings?.workspace.rules.allow.some(
    (rule) => !settings.merged.allow.includes(rule),
  )
  // One entry can add several rules, as `splitRules` turns the text into a list. Removal compares
  // by value, so equal copies of a rule go together. A save error appears at the card of its own
  // scope, and the warning about missing allow rules just while `allow` is picked.
  return (
    <SettingsPageFrame page="permissions">
      <AboutPermissions />
      {!settings && <SettingsLoading error={loadError} onRetry={reload} />}
      {settings?.idle?.map((rule) => (
        <WarningStrip key={rule} icon={ShieldAlert}>
          {t('settings.permissions.idleRule', { rule })}
        </WarningStrip>
      ))}
      {settings && (
        <SettingsSection
          title={t('settings.permissions.ruleEditor')}
          description={t(`settings.permissions.ruleTypeDesc.${type}`)}
        >
          <SettingsSegmentedControl
            aria-label={t('settings.permissions.ruleEditor')}
            className="self-start"
            value={type}
            onValueChange={setType}
            options={RULE_TYPES.map((type) => ({
              value: type,
              label: t(`settings.permissions.ruleType.${type}`),
            }))}
          />
          {SCOPES.map((scope) => (
            <RuleScopeCard
              key={scope}
              scope={scope}
              ruleType={type}
              rules={settings[scope].rules[type]}
              path={settings[scope].path}
              isSaving={savingScope === scope}
              error={saveError?.scope === scope ? saveError.text : undefined}
              onAdd={(rule) => change(scope, type, (rules) => [...rules, ...splitRules(rule)])}
              onRemove={(rule) =>
                void change(scope, type, (rules) => rules.filter((other) => other !== rule))
              }
            />
          ))}
          {isLeftOutOfForce && type === 'allow' && (
            <WarningStrip icon={ShieldAlert}>{t('settings.orvan.workspaceNotTrusted')}</WarningStrip>
          )}
        </SettingsSection>
      )}
      {settings && <EffectiveRules rules={settings.merged} />}
    </SettingsPageFrame>
  )
}
