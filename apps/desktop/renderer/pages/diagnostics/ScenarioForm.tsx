/*
 * Asks for the fields that a form template lists and turns the answers into the prompt for the
 * agent. The values live in one state object, whatever the template shows of them. On start they
 * pass through the template's `describe` and then `composePrompt`, and the finished text goes to
 * `onStart`. The SQL text is also kept outside the component, so it is there again when the form
 * is reopened.
 */
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@lumet/ui/controls/Select'
import { Textarea } from '@lumet/ui/controls/Textarea'
import { useState, type ReactNode } from 'react'
import { lastMinutes } from '@/components/date-picker/date-texts'
import { DateRangePicker } from '@/components/date-picker/DateRangePicker'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import { ScenarioDialog } from './ScenarioDialog'
import {
  composePrompt,
  nameDatabases,
  type FormTemplate,
  type ScenarioField,
  type ScenarioValues,
} from './scenarios'

/**
 * Keyed by `ScenarioField`, so a new field doesn't compile until it has a label here and a control
 * in the form.
 */
const LABELS: Record<ScenarioField, string> = { db: '目标数据库', sql: 'SQL 语句', time_range: '诊断时段' }

/** A press beside the dialog closes it, and a statement may be long. */
const BEGUN_SQL = 'scenario sql'

const beginValues = (database: string): ScenarioValues => ({
  db: database,
  sql: readBegunForm<string>(BEGUN_SQL) ?? '',
  time_range: lastMinutes(60),
})

/**
 * Blanks alone don't count as an answer, so a statement of three spaces leaves the start button
 * disabled. A range counts once it has a start.
 */
const isGiven = (value: ScenarioValues[ScenarioField]) =>
  typeof value === 'string' ? value.trim() !== '' : value.start !== ''

export interface ScenarioFormProps {
  template: FormTemplate
  databases: string[]
  /** The one to begin with. */
  database: string
  onStart: (prompt: string) => void
  onClose: () => void
}

export function ScenarioForm({ template, databases, database, onStart, onClose }: ScenarioFormProps) {
  // The function form reads the kept statement on the first render only. A later change of
  // `database` doesn't touch what the user has chosen.
  const [values, setValues] = useState(() => beginValues(database))
  // Without a second argument `nameDatabases` compares one name with an empty list, so a server
  // with a single database still gets its name in the prompt and not the phrase for all.
  const describe = () => template.describe({ ...values, db: nameDatabases([values.db]) })
  const change = (changed: Partial<ScenarioValues>) => {
    setValues({ ...values, ...changed })
    if (changed.sql !== undefined) keepBegunForm(BEGUN_SQL, changed.sql)
  }
  const controls: Record<ScenarioField, ReactNode> = {
    db: (
      <Select value={values.db} onValueChange={(db) => change({ db })}>
        <SelectTrigger className="w-full" aria-label={LABELS.db}>
          <SelectValue placeholder="请选择" />
        </SelectTrigger>
        <SelectContent>
          {databases.map((name) => (
            <SelectItem key={name} value={name}>
              {name}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    ),
    sql: (
      <Textarea
        autoFocus
        aria-label={LABELS.sql}
        value={values.sql}
        placeholder="输入需要分析的 SQL 语句..."
        className="max-h-72 min-h-32 font-mono"
        onChange={(event) => change({ sql: event.target.value })}
      />
    ),
    time_range: (
      <DateRangePicker value={values.time_range} onChange={(range) => change({ time_range: range })} />
    ),
  }
  return (
    <ScenarioDialog
      template={template}
      action={template.id === 'sql-diagnosis' ? '分析' : '开始诊断'}
      canStart={template.fields.every((field) => isGiven(values[field]))}
      onStart={() => {
        // A statement that was sent is done with. Closing the dialog skips this, which is why the
        // text survives it.
        forgetBegunForm(BEGUN_SQL)
        onStart(composePrompt(template.title, describe()))
      }}
      onClose={onClose}
    >
      {template.fields.map((field) => (
        <div key={field} className="flex flex-col gap-1.5">
          <span className="text-xs font-medium">
            {LABELS[field]} <span className="text-destructive-text">*</span>
          </span>
          {controls[field]}
        </div>
      ))}
    </ScenarioDialog>
  )
}
