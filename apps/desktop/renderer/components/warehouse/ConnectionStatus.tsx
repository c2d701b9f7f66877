/*
 * Shows how a connection test went: a status line, the error if there is one, and the databases
 * that can be reached. It has no state and draws from the passed result alone. The current
 * database is only marked in the list and has no influence on the status.
 */
import { cn } from '@lumet/ui/lib/cn'
import { explainError } from '@lumet/ui/lib/explain-error'
import type { TavrelConnectionTestResult } from '@lumet/shared/warehouse/data-source-types'
import { CircleCheck, CircleX } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { SettingsCard, SettingsCardContent } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'

/**
 * Left out of the list by their exact names: 'template1' is hidden, 'template1_copy' is not.
 */
const SYSTEM_DBS = new Set(['tavreladmin', 'template0', 'template1', 'tavrelmonitor'])

interface ConnectionStatusProps {
  result: TavrelConnectionTestResult
  /**
   * Compared exactly, capitals included; if it isn't among the listed databases, none is marked.
   */
  currentDatabase: string
}

export function ConnectionStatus({ result, currentDatabase }: ConnectionStatusProps) {
  const { t } = useTranslation()
  // A result without a list and one with only system databases both end up empty here, and then
  // the whole block of databases is left out. From ['postgres', 'template1'] only 'postgres'
  // remains.
  const databases = result.accessibleDatabases?.filter((name) => !SYSTEM_DBS.has(name)) ?? []
  // A translation key and not yet a text. The error's own words are shown below it in any case, so
  // an error without an explanation is still seen.
  const meaning = result.error && explainError(result.error)
  const Icon = result.success ? CircleCheck : CircleX
  return (
    <SettingsSection title={t('dataSources.connectionStatus')}>
      <SettingsCard>
        <SettingsCardContent>
          <p
            role="status"
            className={cn(
              'flex items-center gap-2 text-sm font-medium',
              result.success ? 'text-success-text' : 'text-destructive-text',
            )}
          >
            <Icon className="size-4" />
            {t(result.success ? 'dataSources.connected' : 'dataSources.failed')}
          </p>
          {meaning && <p className="mt-1 text-sm">{t(meaning)}</p>}
          {result.error && <p className="mt-1 text-sm wrap-anywhere text-muted-foreground">{result.error}</p>}
        </SettingsCardContent>
        {databases.length > 0 && (
          <SettingsCardContent>
            <p lang="zh-CN" className="text-sm font-medium">
              可访问数据库
            </p>
            <ul className="mt-2 flex flex-wrap gap-1.5">
              {databases.map((name) => (
                <li
                  key={name}
                  className={cn(
                    'rounded-full px-2.5 py-0.5 font-mono text-xs',
                    name === currentDatabase ? 'bg-success/12 text-success-text' : 'bg-foreground/6',
                  )}
                >
                  {name}
                  {name === currentDatabase && <span lang="zh-CN">（当前）</span>}
                </li>
              ))}
            </ul>
          </SettingsCardContent>
        )}
      </SettingsCard>
    </SettingsSection>
  )
}
