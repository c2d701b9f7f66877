import { Spinner } from '@lumet/ui/controls/Spinner'
import { SqlResultTable } from '@lumet/ui/tables/SqlResultTable'
import type { ResultTab } from './use-sql-runs'

function Centered({ children }: { children: React.ReactNode }) {
  return (
    <div className="grid h-full min-h-32 place-items-center text-center text-sm text-muted-foreground">
      {children}
    </div>
  )
}

function Duration({ ms, rows }: { ms?: number; rows?: number }) {
  return (
    <p className="text-xs text-muted-foreground tabular-nums">
      ⏱ {ms ?? 0}ms{rows !== undefined && ` · ${rows} rows`}
    </p>
  )
}

export function SqlResultArea({ tab, isRunning }: { tab: ResultTab | undefined; isRunning: boolean }) {
  if (isRunning) {
    return (
      <Centered>
        <Spinner />
      </Centered>
    )
  }
  if (!tab) return <Centered>Execute a query to see results</Centered>
  const { error, explainPlan, rows, columns, durationMs, sql } = tab
  if (error) {
    return (
      <div role="alert" className="rounded-lg border border-destructive/30 bg-destructive/6 p-3 text-sm">
        <p className="font-medium text-destructive-text">Error</p>
        <pre className="mt-1 font-mono text-xs wrap-anywhere whitespace-pre-wrap">{error}</pre>
        <p className="mt-2 font-mono text-xs wrap-anywhere text-muted-foreground">SQL: {sql}</p>
      </div>
    )
  }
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
  if (rows.length === 0) {
    return (
      <Centered>
        <div>
          <p className="font-medium text-success-text">✓ 执行成功</p>
          {durationMs !== undefined && <Duration ms={durationMs} />}
        </div>
      </Centered>
    )
  }
  return (
    <div className="flex flex-col gap-2">
      <Duration ms={durationMs} rows={rows.length} />
      <SqlResultTable rows={rows} columns={columns} toolName="sql-editor" />
    </div>
  )
}
