/*
 * Shows the permission rules in columns, one for each rule type, all from the single object that
 * comes in as a prop. Each column has a heading with the full count, then the first few rules, or
 * a text saying that there are none. It holds no state and changes nothing, so it follows whatever
 * the caller passes in next.
 */
import type {
  OrvanPermissionRules,
  OrvanPermissionRuleType,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { Shield } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'

/**
 * The order here is the order of the columns, and the wide grid is laid out for three: a fourth
 * type would wrap into a second row. Each entry is also the last part of a translation key.
 */
export const RULE_TYPES: OrvanPermissionRuleType[] = ['allow', 'ask', 'deny']

/** The others are only counted. */
const MAX_SHOWN = 4

/** What the engine goes by, from all scopes together. */
export function EffectiveRules({ rules }: { rules: OrvanPermissionRules }) {
  const { t } = useTranslation()
  return (
    <SettingsSection
      title={t('settings.permissions.effectiveRules')}
      description={t('settings.permissions.effectiveRulesDesc')}
    >
      <SettingsCard divided={false} className="grid gap-4 p-4 @min-[560px]/panel:grid-cols-3">
        {RULE_TYPES.map((type) => (
          <div key={type} className="min-w-0 text-sm">
            <h3 className="flex items-center gap-1.5 font-medium">
              <Shield className="size-3.5 text-muted-foreground" />
              {t(`settings.permissions.ruleType.${type}`)}
              <span className="rounded-sm bg-foreground/6 px-1.5 text-xs text-muted-foreground">
                {rules[type].length}
              </span>
            </h3>
            {rules[type].slice(0, MAX_SHOWN).map((rule) => (
              <p key={rule} title={rule} className="mt-1 truncate font-mono text-xs text-muted-foreground">
                {rule}
              </p>
            ))}
            {rules[type].length === 0 && (
              <p className="mt-1 text-xs text-muted-foreground">{t('settings.permissions.noRules')}</p>
            )}
          </div>
        ))}
      </SettingsCard>
    </SettingsSection>
  )
}
