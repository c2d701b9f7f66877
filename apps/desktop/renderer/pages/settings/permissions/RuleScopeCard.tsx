/*
 * Lists the rules of one type in one scope, with a form to add to them and a button on each to
 * remove it. The card keeps only the text being typed; the rules, the saving state and the error
 * come in as props, and both actions go out through callbacks. So a rule appears or goes only when
 * the parent passes a new list.
 */
import type {
  OrvanPermissionRuleType,
  OrvanSettingsScope,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Input } from '@lumet/ui/controls/Input'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { onFirstClick } from '@lumet/ui/lib/first-click'
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsCard, SettingsCardContent } from '@/components/settings/SettingsCard'
import { SETTINGS_INPUT } from '@/components/settings/SettingsField'

export interface RuleScopeCardProps {
  /**
   * Neither this nor the rule type is handed to the callbacks, so the parent has to bind both.
   */
  scope: OrvanSettingsScope
  ruleType: OrvanPermissionRuleType
  /**
   * Each rule is also the React key of its row, so the list must hold no repeats.
   */
  rules: string[]
  /** Of the file that keeps them. */
  path: string
  /**
   * Blocks adding and removing alike until the save has ended.
   */
  isSaving: boolean
  /** Why the last change of its rules failed. */
  error?: string
  /** False when the rule could not be added. */
  onAdd: (rule: string) => Promise<boolean>
  /**
   * Gives no answer back: a failure can show up here only through the error prop.
   */
  onRemove: (rule: string) => void
}

/** The rules of one kind that hold for the user everywhere, or for the workspace. */
export function RuleScopeCard({
  scope,
  ruleType,
  rules,
  path,
  isSaving,
  error,
  onAdd,
  onRemove,
}: RuleScopeCardProps) {
  const { t } = useTranslation()
  const [draft, setDraft] = useState('')
  // Blanks alone are no rule: two spaces trim to an empty text, and the button stays off.
  const canAdd = !isSaving && draft.trim() !== ''
  // Hands over the draft untrimmed and empties the field only after a true answer, so a refused
  // text stays for another try. If "Read" was sent and the field says "Read, Edit" when the answer
  // comes, the two differ and the longer text is kept.
  const add = async () => {
    // The next one may already be begun.
    if (await onAdd(draft)) setDraft((now) => (now === draft ? '' : now))
  }
  return (
    <SettingsCard>
      <SettingsCardContent>
        <div className="flex items-start gap-3">
          <div className="min-w-0 flex-1 text-sm">
            <p className="font-medium">{t(`settings.permissions.scope.${scope}`)}</p>
            <p className="text-muted-foreground">{t(`settings.permissions.scopeDesc.${scope}`)}</p>
            <p title={path} className="truncate font-mono text-xs text-faint-foreground">
              {path}
            </p>
          </div>
          {isSaving && <Spinner className="text-muted-foreground" />}
        </div>
        <form
          className="mt-3 flex gap-2"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault()
            // Checked here too, so that adding does not rest on the disabled button alone.
            if (canAdd) void add()
          }}
        >
          <Input
            aria-label={t(`settings.permissions.scope.${scope}`)}
            value={draft}
            onChange={(event) => setDraft(event.target.value)}
            placeholder={ruleType === 'allow' ? 'Bash(git status)' : 'Bash(rm -rf *)'}
            spellCheck={false}
            className={cn(SETTINGS_INPUT, 'font-mono text-xs')}
          />
          <IconButton
            icon={Plus}
            type="submit"
            variant="outline"
            size="icon"
            label={t('settings.permissions.addRule')}
            of={t(`settings.permissions.scope.${scope}`)}
            disabled={!canAdd}
          />
        </form>
        <p className="mt-1.5 text-xs text-muted-foreground">{t('settings.permissions.inputHint')}</p>
        {error && (
          <p role="alert" className="mt-1.5 text-sm wrap-anywhere text-destructive-text">
            {error}
          </p>
        )}
      </SettingsCardContent>
      {rules.length === 0 && (
        <p className="px-4 py-3 text-sm text-muted-foreground">
          {t(`settings.permissions.noRulesInScope.${ruleType}`)}
        </p>
      )}
      {rules.map((rule) => (
        <div key={rule} className="flex items-center gap-2 py-1.5 pr-3 pl-4">
          <span className="min-w-0 flex-1">
            <code
              title={rule}
              className="block w-fit max-w-full truncate rounded-sm bg-foreground/6 px-1.5 py-0.5 text-xs"
            >
              {rule}
            </code>
          </span>
          <IconButton
            icon={Trash2}
            label={t('common.remove')}
            of={rule}
            disabled={isSaving}
            onClick={onFirstClick(() => onRemove(rule))}
          />
        </div>
      ))}
    </SettingsCard>
  )
}
