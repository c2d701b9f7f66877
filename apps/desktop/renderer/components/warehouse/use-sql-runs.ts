import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { useShownLanguage } from '@lumet/ui/lib/shown-language'
import { useSetAtom } from 'jotai'
import { useEffect, useState } from 'react'
import { addAuditLogEntry } from '@/atoms/sql-audit-log'
import { keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import { findErrorPlace } from '@/lib/warehouse/sql-error-place'
import { parseSqlResult, type SqlRow } from '@/lib/warehouse/sql-result'
import type { SqlTarget } from '@/lib/warehouse/sql-target'
import { hideTexts } from '@/lib/warehouse/sql-texts'

/** What one run gave. */
export interface ResultTab {
  id: number
  /** The database that was asked. */
  place: string
  sql: string
  rows: SqlRow[]
  /** Whether its rows had to make room for those of later runs. */
  isLetGo?: boolean
  columns: string[]
  error?: string
  /** Where the error is in the editor's text of that time. */
  errorPlace?: { text: string; index: number }
  /** That there are more rows. */
  note?: string
  timestamp: string
  day: string
  /** Whole milliseconds. */
  durationMs?: number
  /** Only of runs that asked for the plan. */
  explainPlan?: string
}

type Outcome = Omit<ResultTab, 'id' | 'place' | 'sql' | 'timestamp' | 'day'>

const FORM = 'results of the SQL console'
/** The page would grow all day otherwise, until it ends. This is more than the largest result has. */
const MOST_VALUES = 5_000_000
/** For consoles to come. */
const MOST_KEPT_VALUES = 1_000_000
let lastTabId = 0

async function run(
  { workspaceId, dataSourceId, database }: SqlTarget,
  sql: string,
  failureText: string,
): Promise<Outcome> {
  const start = performance.now()
  const answer = await window.desktopApi.executeTavrelSql(workspaceId, sql, database, dataSourceId)
  const durationMs = Math.round(performance.now() - start)
  if (!answer.success) return { rows: [], columns: [], error: answer.error || failureText, durationMs }
  return { ...parseSqlResult(typeof answer.result === 'string' ? answer.result : ''), durationMs }
}

/** The tabs with as many values as there may be, those of the newest first. */
export function letGoOfOldRows(tabs: ResultTab[], most: number): ResultTab[] {
  let held = 0
  const newestFirst = tabs.toReversed().map((tab) => {
    const size = tab.rows.length * tab.columns.length
    if (held > 0 && held + size > most) return { ...tab, rows: [], isLetGo: true }
    held += size
    return tab
  })
  return newestFirst.reverse()
}

function readPlan({ rows, columns, ...outcome }: Outcome): Outcome {
  if (outcome.error) return { ...outcome, rows: [], columns: [] }
  const lines = rows.map((row) => row[columns[0] ?? '']).filter(Boolean)
  return { ...outcome, rows: [], columns: [], explainPlan: lines.join('\n') }
}

/**
 * Runs statements one at a time, and keeps what each gave in a tab, which is shown for the database that it is from: a
 * data source may get another address. Until the source is known, undefined, nothing runs.
 */
export function useSqlRuns(target: SqlTarget, source: TavrelDataSourceRecord | null | undefined) {
  const language = useShownLanguage()
  const [running, setRunning] = useState<{ kind: 'execute' | 'explain'; text: string; since: number } | null>(
    null,
  )
  const [leftOutFor, setLeftOutFor] = useState<string>()
  const { host, port, user, database } = source ?? {}
  const place = [target.workspaceId, source?.id, host, port, user, target.database ?? database].join(' ')
  const [allTabs, setTabs] = useState(() => readBegunForm<ResultTab[]>(FORM) ?? [])
  useEffect(() => keepBegunForm(FORM, letGoOfOldRows(allTabs, MOST_KEPT_VALUES)), [allTabs])
  const tabs = allTabs.filter((tab) => tab.place === place)
  const [activeId, setActiveId] = useState<number | null>(null)
  const active = tabs.find(({ id }) => id === activeId) ?? tabs.at(-1)
  const log = useSetAtom(addAuditLogEntry)

  async function start(kind: 'execute' | 'explain', statement: string, text: string): Promise<void> {
    // Who typed the word too wants the same plan.
    const prefix = kind === 'explain' && !/^\s*explain\b/i.test(hideTexts(statement)) ? 'EXPLAIN ' : ''
    const sql = prefix + statement
    setRunning({ kind, text: text.trim(), since: Date.now() })
    setLeftOutFor(undefined)
    const timestamp = new Date().toLocaleTimeString(language)
    const day = new Date().toDateString()
    const began = performance.now()
    let outcome: Outcome
    try {
      outcome = await run(target, sql, kind === 'execute' ? 'Execution failed' : 'Explain failed')
      if (kind === 'explain') outcome = readPlan(outcome)
      else {
        const { error, durationMs = 0, rows } = outcome
        const duration = `${(durationMs / 1000).toFixed(1)}s`
        const told = error ? { error } : rows.length > 0 ? { rowCount: rows.length } : {}
        log({ timestamp, sql, success: !error, duration, ...told })
      }
    } catch (error) {
      const durationMs = kind === 'execute' ? Math.round(performance.now() - began) : undefined
      outcome = { rows: [], columns: [], error: (error as Error).message, durationMs }
    }
    const wrongAt = outcome.error ? findErrorPlace(outcome.error, sql) : undefined
    if (wrongAt !== undefined) {
      const index = text.indexOf(statement) + Math.max(0, wrongAt - prefix.length)
      outcome = { ...outcome, errorPlace: { text, index } }
    }
    lastTabId += 1
    const id = lastTabId
    setTabs((known) =>
      letGoOfOldRows([...known, { id, place, sql, timestamp, day, ...outcome }], MOST_VALUES),
    )
    setActiveId(id)
    setRunning(null)
  }

  function execute(text: string): void {
    const sql = text.trim()
    // Else the result that comes would pass for that of the text which was just started.
    if (running) {
      const executed = running.kind === 'execute' ? running.text : ''
      setLeftOutFor(sql === executed ? undefined : executed)
    } else if (sql && source !== undefined) void start('execute', sql, text)
  }

  function explain(text: string): void {
    const sql = text.trim().replace(/;$/, '').trim()
    if (sql && !running && source !== undefined) void start('explain', sql, text)
  }

  /** The database stops working on what nobody waits for. */
  function stop(): void {
    setLeftOutFor(undefined)
    if (running) void window.desktopApi.stopTavrelSql(target.workspaceId).catch(() => {})
  }

  function removeTab(id: number): void {
    setTabs((known) => known.filter((tab) => tab.id !== id))
  }

  return {
    running,
    /** The text that was executed, or '', when another one was started meanwhile and has not run. */
    leftOutFor,
    tabs,
    active,
    setActiveId,
    removeTab,
    execute,
    explain,
    stop,
  }
}
