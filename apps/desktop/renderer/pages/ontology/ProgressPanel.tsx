/*
 * Draws the rows, the log and the error of long work in one box of limited height that scrolls.
 * The order is fixed: rows first, then the log, then an explanation of the error if there is one,
 * and the error's own text last.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'
import { explainError } from '@lumet/ui/lib/explain-error'
import { CircleAlert, CircleCheck, Minus } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { BuildPhase, Progress } from './use-progress'

/**
 * Keyed by the status type, so a status added there fails type checking until it gets an icon
 * here.
 */
const ICONS: Record<BuildPhase['status'], ReactNode> = {
  running: <Spinner />,
  done: <CircleCheck className="size-3.5 text-success-text" />,
  error: <CircleAlert className="size-3.5 text-destructive-text" />,
}

interface ProgressPanelProps extends Progress {
  /** Without it, what had no end of its own has none to wait for. */
  isBusy: boolean
}

/** What long work has done so far. */
export function ProgressPanel({ rows, log, error, isBusy }: ProgressPanelProps) {
  const { t } = useTranslation()
  // The result is used as a translation key. When there is none, the raw error stands alone.
  const meaning = error && explainError(error)
  // The reversed column has a single child, so its order stays as written; the effect is that
  // scrolling starts at the bottom and the newest output is in view.
  return (
    <div className="flex max-h-56 shrink-0 flex-col-reverse overflow-y-auto rounded-lg bg-muted/60 p-3 text-xs">
      <div className="flex flex-col gap-1">
        {rows.map(({ name, status, label, count }) => (
          <p key={name} className="flex items-center gap-2 [&_svg]:shrink-0">
            {status === 'running' && !isBusy ? (
              <Minus className="size-3.5 text-muted-foreground" />
            ) : (
              ICONS[status]
            )}
            <span className="min-w-0 truncate">{label ?? name}</span>
            {count !== undefined && <span className="text-muted-foreground tabular-nums">{count}</span>}
          </p>
        ))}
        {log.length > 0 && <div className="font-mono whitespace-pre-wrap">{log.join('\n')}</div>}
        {meaning && <p className="text-sm">{t(meaning)}</p>}
        {error && (
          <p role="alert" className="break-words text-destructive-text">
            {error}
          </p>
        )}
      </div>
    </div>
  )
}
