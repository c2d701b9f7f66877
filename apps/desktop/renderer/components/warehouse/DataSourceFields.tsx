/*
 * Offers the same connection data in two forms: as rows to read, and as a grid of inputs. Neither
 * keeps state. Each change in the inputs hands the caller a complete new copy of the form, which
 * has to come back as `form` for the input to show it.
 */
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { cn } from '@lumet/ui/lib/cn'
import { useId, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsRow } from '@/components/settings/SettingsRow'
import type { DataSourceFormData } from './data-source-form'
import { SecretInput } from './SecretInput'

/**
 * A fixed text, so the rows to read never touch `form.password`, and its length doesn't show.
 */
const MASK = '••••••••'

/** What is stored, to read. */
export function DataSourceFacts({ form }: { form: DataSourceFormData }) {
  const { t } = useTranslation()
  // The label is also the React key, so no two rows may share one. `lang` marks the row that isn't
  // translated, so that a screen reader picks the right voice.
  const rows: [label: string, value: string, isCode: boolean, lang?: string][] = [
    [t('dataSources.name'), form.name, false],
    [t('dataSources.host'), form.host, true],
    [t('dataSources.port'), form.port, true],
    [t('dataSources.user'), form.user, true],
    [t('dataSources.password'), MASK, true],
    [t('dataSources.database'), form.database, true],
    ['写操作', '🔒 只读（Ontology 写入走专用连接）', false, 'zh-CN'],
  ]
  return (
    <div className="divide-y divide-border px-4 *:px-0">
      {rows.map(([label, value, isCode, lang]) => (
        <SettingsRow key={label} label={<span lang={lang}>{label}</span>} className="py-2.5">
          <span
            lang={lang}
            className={cn(
              'max-w-96 text-right text-sm wrap-anywhere text-muted-foreground',
              isCode && 'font-mono',
            )}
          >
            {value}
          </span>
        </SettingsRow>
      ))}
    </div>
  )
}

interface DataSourceFormProps {
  form: DataSourceFormData
  /**
   * Gets the whole form with one field changed, never the field alone.
   */
  onChange: (form: DataSourceFormData) => void
  /** Whether an empty password leaves the stored one. */
  keepsPassword: boolean
}

export function DataSourceForm({ form, onChange, keepsPassword }: DataSourceFormProps) {
  const { t } = useTranslation()
  const id = useId()
  // The key picks the label, the value and the id in one go. An `input` passed in replaces the
  // standard one and must set the id `${id}-${key}` itself, as the password does, or the label
  // points at nothing.
  const field = (
    key: keyof DataSourceFormData,
    placeholder: string,
    className?: string,
    input?: ReactNode,
  ) => (
    <div className={cn('flex flex-col gap-1.5', className)}>
      <Label htmlFor={`${id}-${key}`}>{t(`dataSources.${key}`)}</Label>
      {input ?? (
        <Input
          id={`${id}-${key}`}
          autoFocus={key === 'name'}
          value={form[key]}
          placeholder={placeholder}
          autoComplete="off"
          required={key !== 'port'}
          // A whole connection string holds the password, which would be stored and shown with the host.
          pattern={key === 'host' ? '[^@=?]*' : undefined}
          title={key === 'host' ? placeholder : undefined}
          spellCheck={false}
          inputMode={key === 'port' ? 'numeric' : undefined}
          className={cn(key !== 'name' && 'font-mono')}
          onChange={(event) => onChange({ ...form, [key]: event.target.value })}
        />
      )}
    </div>
  )
  // The spans add up to 6 in each row: the name alone, 4 + 2 for host and port, 3 + 3 for user and
  // password, the database alone.
  return (
    <div className="grid grid-cols-6 gap-4">
      {field('name', 'Production DB', 'col-span-6')}
      {field('host', 'instance.tavrel.example', 'col-span-4')}
      {field('port', '5432', 'col-span-2')}
      {field('user', 'postgres', 'col-span-3')}
      {field(
        'password',
        '',
        'col-span-3',
        <SecretInput
          id={`${id}-password`}
          value={form.password}
          placeholder={keepsPassword ? MASK : undefined}
          onChange={(password) => onChange({ ...form, password })}
        />,
      )}
      {field('database', 'postgres', 'col-span-6')}
    </div>
  )
}
