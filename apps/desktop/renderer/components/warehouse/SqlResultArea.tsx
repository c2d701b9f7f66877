/*
 * Shows one query result in the form that suits it. The cases are tried in a fixed order: a
 * running query, no tab, an error, a plan, rows that were let go, no rows, and at last the table.
 * Each case returns, so later ones may rely on the earlier being ruled out; moving one changes
 * what is shown.
 */
import { explainError } from '@lumet/ui/lib/explain-error'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { SqlResultTable } from '@lumet/ui/tables/SqlResultTable'
import { memo, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { findWideMarks } from '@/lib/warehouse/sql-wide-marks'
import type { ResultTab } from './use-sql-runs'

/**
 * The explanations for which wide marks in the SQL are worth looking for. For other errors the
 * hint is left out.
 */
const MISREAD = ['knownErrors.sqlSyntax', 'knownErrors.columnMissing', 'knownErrors.tableMissing']

function Centered({ children }: { children: React.ReactNode }) {
  return (
    <div className="grid h-full min-h-32 place-items-center text-center text-sm text-muted-foreground">
      {children}
    </div>
  )
}

/**
 * A missing time is shown as 0ms, so callers that would rather show nothing check `durationMs`
 * first. Zero rows are still counted; only undefined leaves the count out.
 */
function Duration({ ms, rows, note }: { ms?: number; rows?: number; note?: string }) {
  const { t } = useTranslation()
  return (
    <p className="text-xs text-muted-foreground tabular-nums">
      ⏱ {ms ?? 0}ms{rows !== undefined && ` · ${t('datatable.rowCount', { count: rows })}`}
      {note && <span className="text-warning-text"> · {note}</span>}
    </p>
  )
}

/**
 * Counts the seconds since the query began. With `since` at 5000 and the clock at 7340 it shows
 * 2340 / 1000, as 2.3s.
 */
function Running({ since }: { since: number }) {
  // Starting at `since` gives 0.0s until the first tick. Should `since` become later than the last
  // tick, the difference is negative and is held at 0.
  const [now, setNow] = useState(since)
  useEffect(() => {
    // Ten times a second, to match the one decimal shown.
    const timer = setInterval(() => setNow(Date.now()), 100)
    // Without this the timer would go on after the query has ended.
    return () => clearInterval(timer)
  }, [])
  return (
    <Centered>
      <div className="grid justify-items-center gap-2">
        <Spinner />
        <span className="tabular-nums">{(Math.max(0, now - since) / 1000).toFixed(1)}s</span>
      </div>
    </Centered>
  )
}

interface SqlResultAreaProps {
  tab: ResultTab | undefined
  /** When the query began that still runs. */
  runningSince: number | undefined
}

/** Drawn anew for another result only: whoever types beside a large one waits for each key otherwise. */
export const SqlResultArea = memo(function SqlResultArea({ tab, runningSince }: SqlResultAreaProps) {
  const { t } = useTranslation()
  // Comes before the tab, so an earlier result is hidden while a new query runs.
  if (runningSince !== undefined) return <Running since={runningSince} />
  if (!tab) return <Centered>Execute a query to see results</Centered>
  const { error, explainPlan, rows, columns, durationMs, sql, note } = tab
  if (error) {
    const meaning = explainError(error)
    // Gives a falsy value unless the error is one of those in `MISREAD` and marks are found, and
    // then no hint is drawn.
    const wideMarks = meaning && MISREAD.includes(meaning) && findWideMarks(sql)
    return (
      <div role="alert" className="rounded-lg border border-destructive/30 bg-destructive/6 p-3 text-sm">
        <p className="font-medium text-destructive-text">{t(meaning ?? 'common.error')}</p>
        {wideMarks && <p>{t('sqlConsole.wideMarks', { marks: wideMarks })}</p>}
        <pre className="mt-1 font-mono text-xs wrap-anywhere whitespace-pre-wrap">{error}</pre>
        <p className="mt-2 font-mono text-xs wrap-anywhere text-muted-foreground">SQL: {sql}</p>
      </div>
    )
  }
  // Compared with undefined because an empty plan is still a plan, and gets its own text.
  if (explainPlan !== undefined) {
    return (
      <div className="flex flex-col gap-2">
        <p className="text-sm font-medium">Execution plan</p>
        {durationMs !== undefined && <Duration ms={durationMs} />}
        <pre className="overflow-x-auto rounded-lg bg-muted p-3 font-mono text-xs whitespace-pre">
          {explainPlan || '(empty plan)'}
        </pre>
      </div>
    )
  }
  // Must come before the count of rows: a result whose rows are gone would otherwise read as a
  // query that succeeded without any.
  if (tab.isLetGo) {
    return (
      <Centered>
        <div>
          <p>{t('sqlConsole.rowsLetGo')}</p>
          <pre className="mt-2 text-left font-mono text-xs wrap-anywhere whitespace-pre-wrap">{sql}</pre>
        </div>
      </Centered>
    )
  }
  if (rows.length === 0) {
    return (
      <Centered>
        <div>
          <p lang="zh-CN" className="font-medium text-success-text">
            ✓ 执行成功
          </p>
          {durationMs !== undefined && <Duration ms={durationMs} note={note} />}
        </div>
      </Centered>
    )
  }
  // The key gives each result a table of its own, so nothing the table keeps in its state passes
  // from one tab to the next.
  return (
    <div className="flex h-full flex-col gap-2">
      <Duration ms={durationMs} rows={rows.length} note={note} />
      <SqlResultTable
        key={tab.id}
        rows={rows}
        columns={columns}
        toolName={t('sqlConsole.results')}
        className="min-h-0 flex-1 rounded-lg border border-border"
      />
    </div>
  )
})
