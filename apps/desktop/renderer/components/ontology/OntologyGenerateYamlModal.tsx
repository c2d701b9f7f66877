/*
 * Lets the user choose tables and add business knowledge, then starts an agent workflow on them
 * and follows its session. The choice and the knowledge go out through generate; what the agent
 * says comes back through useSessionRun into the log, and the end of the run sets the outcome and
 * tells the parent. A workflow that is already running for the same workspace, data source and
 * database is followed too, without a new start. Both ways set isRunning, which keeps the button
 * disabled until the run ends or fails to start.
 */
import { useTranslation } from 'react-i18next'
import { errorText } from '@lumet/core/error-text'
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { CircleAlert, CircleCheck } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useSessionRun } from '@/hooks/use-session-run'
import { pickByArrows } from '@/lib/focus/pick-by-arrows'
import { addToLog } from './agent-log'
import { BusinessKnowledgeTab } from './generate/BusinessKnowledgeTab'
import { tableKey } from '@/lib/warehouse/db-tables'
import { TablePicker } from './generate/TablePicker'
import { useBusinessKnowledge } from './generate/use-business-knowledge'
import { useDbTables } from './generate/use-db-tables'
import { useRunningWorkflow } from './use-running-workflow'

export interface OntologyGenerateYamlModalProps {
  workspaceId: string
  dataSourceId: string
  host: string
  database: string
  /** An agent that only asked something back has written none. */
  hasFiles: boolean
  /** The run has ended, so that there may be new files: all of them, or not. */
  onDone: (isWhole: boolean) => void
}

/**
 * The looks of the chosen tab hang on aria-selected, so what is seen and what a screen reader is
 * told cannot drift apart.
 */
const TAB =
  'flex items-center gap-1.5 border-b-2 border-transparent px-2 py-2 text-sm text-muted-foreground hover:text-foreground aria-selected:border-accent aria-selected:text-foreground'

/** Where the user has the agent describe tables as semantic models. */
export function OntologyGenerateYamlModal({
  workspaceId,
  dataSourceId,
  host,
  database,
  hasFiles,
  onDone,
}: OntologyGenerateYamlModalProps) {
  const { t } = useTranslation()
  const list = useDbTables(database)
  // The other panel is only hidden and stays mounted, so a change of tab loses nothing that was
  // typed or loaded there.
  const [tab, setTab] = useState<'tables' | 'business'>('tables')
  // Kept here because the field stands in the tab bar, away from the picker it filters. It also
  // outlasts the picker, which is mounted anew for each database.
  const [filter, setFilter] = useState('')
  // The chosen keys, together with the listing they were chosen from, so that a choice can be told
  // to be out of date without an effect to reset it.
  const [choice, setChoice] = useState<{ of: string; keys: ReadonlySet<string> }>()
  const [isRunning, setIsRunning] = useState(false)
  const [hasSucceeded, setHasSucceeded] = useState(false)
  const [log, setLog] = useState<string[]>([])
  const [error, setError] = useState<string>()
  // The data source and the database together make the key. A failure in the hook shows in the
  // same line as that of a run.
  const knowledge = useBusinessKnowledge(`${dataSourceId} ${database}`, (failure) =>
    setError(errorText(failure)),
  )

  // Other tables begin without a choice; the same ones, as after a cut line, go on with it.
  const listed = list.tables.map(tableKey).join('\n')
  // With tables a and b listed, a choice is kept under their two keys joined by a line break. Once
  // a, b and c are listed the strings differ and the selection reads as empty. The old choice is
  // not erased, so it counts again if the same listing returns before another choice is made.
  const selection = choice?.of === listed ? choice.keys : new Set<string>()
  // Turns the keys back into the tables that the workflow takes, in the order of the list and not
  // of the clicks.
  const chosen = list.tables.filter((table) => selection.has(tableKey(table)))

  const run = useSessionRun({
    onEvent: (event) => {
      // Only completed texts that are not empty reach the log; other events are passed over.
      if (event.type === 'text_complete' && event.text) setLog((texts) => addToLog(texts, event.text))
    },
    // Names run inside its own options, which works only because the callback is called after the
    // hook has returned. Setting the error to an undefined failure also clears an older one.
    onEnd: ({ error: failure, wasInterrupted }) => {
      run.leave()
      setIsRunning(false)
      setError(failure)
      // An interrupted run is not whole even when it brings no error, so no success line shows and
      // the parent hears false.
      const isWhole = !failure && !wasInterrupted
      setHasSucceeded(isWhole)
      onDone(isWhole)
    },
  })

  // The agent goes on while the page shows something else.
  const running = useRunningWorkflow('ontology-generate-yaml', { workspaceId, dataSourceId, database })
  // As an effect event it reads the current isRunning without making it a dependency, so the
  // effect below runs when the session id changes and not when a run ends. A run that generate has
  // started is followed from there, hence the early return.
  const resume = useEffectEvent((sessionId: string) => {
    if (isRunning) return
    run.follow(sessionId)
    setIsRunning(true)
  })
  useEffect(() => {
    if (running) resume(running)
  }, [running])

  // Marks the run before the request goes out, so that a second click cannot start another, and
  // clears what the last run left. A good answer means only that the workflow has started:
  // isRunning stays true until onEnd, and the catch resets it only when the start itself fails.
  const generate = async () => {
    setIsRunning(true)
    setHasSucceeded(false)
    setError(undefined)
    setLog([])
    try {
      // Knowledge that is not there is left out of the request altogether. A text of mere spaces
      // trims to nothing, and spreading an empty string or false adds no field.
      const { text, files } = knowledge
      const answer = await window.desktopApi.runOntologyWorkflow('ontology-generate-yaml', {
        tables: chosen,
        dataSourceId,
        host,
        database,
        ...(text.trim() && { businessContext: text.trim() }),
        ...(files.length > 0 && { businessContextFiles: files }),
      })
      // A refusal arrives as an ordinary answer; throwing it sends it down the same path as a call
      // that failed.
      if (!answer.success) throw new Error(answer.error)
      run.follow(answer.sessionId)
    } catch (failure) {
      setError(errorText(failure))
      setIsRunning(false)
    }
  }

  return (
    <div className="flex h-full min-h-0 flex-col rounded-lg border border-border">
      <div
        className="flex items-center gap-2 border-b border-border px-3"
        role="tablist"
        onKeyDown={pickByArrows}
      >
        <button
          type="button"
          role="tab"
          lang="zh-CN"
          aria-selected={tab === 'tables'}
          className={TAB}
          onClick={() => setTab('tables')}
        >
          选表 {chosen.length > 0 && <span className="tabular-nums">{chosen.length}</span>}
        </button>
        <button
          type="button"
          role="tab"
          lang="zh-CN"
          aria-selected={tab === 'business'}
          className={TAB}
          onClick={() => setTab('business')}
        >
          业务知识
          {knowledge.isGiven && <span className="size-1.5 rounded-full bg-accent" />}
        </button>
        {tab === 'tables' && (
          <Input
            value={filter}
            placeholder={t('ontology.filter')}
            aria-label={t('ontology.filterTables')}
            onChange={(event) => setFilter(event.target.value)}
            className="ml-auto h-7 w-48"
          />
        )}
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <div hidden={tab !== 'tables'}>
          <TablePicker
            key={database}
            list={list}
            filter={filter}
            selection={selection}
            onSelect={(keys) => setChoice({ of: listed, keys })}
          />
        </div>
        <div hidden={tab !== 'business'} className="h-full">
          <BusinessKnowledgeTab knowledge={knowledge} />
        </div>
      </div>
      {((hasSucceeded && hasFiles) || log.length > 0 || error) && (
        <div className="flex max-h-48 shrink-0 flex-col-reverse overflow-y-auto border-t border-border bg-muted/50 p-3 text-xs">
          {error && (
            <p role="alert" className="flex items-center gap-1.5 text-destructive-text">
              <CircleAlert className="size-3.5 shrink-0" />
              {error}
            </p>
          )}
          {hasSucceeded && hasFiles && (
            <p role="status" className="flex items-center gap-1.5 text-success-text">
              <CircleCheck className="size-3.5 shrink-0" />
              {t('ontology.generated')}
            </p>
          )}
          <div className="font-mono whitespace-pre-wrap">{log.join('\n')}</div>
        </div>
      )}
      <div className="flex items-center justify-between gap-3 border-t border-border px-3 py-2">
        <span className="text-xs text-muted-foreground">
          {t('ontology.tablesSelected', { total: chosen.length })}
          {knowledge.isGiven && <span lang="zh-CN"> · 业务知识已提供</span>}
        </span>
        <span className="ml-auto text-right text-xs text-muted-foreground">
          {t('turnCard.acceptPlanHint')}
        </span>
        <Button size="sm" disabled={isRunning || chosen.length === 0} onClick={() => void generate()}>
          {isRunning && <Spinner />}
          {isRunning ? t('ontology.generating') : t('ontology.generate', { total: chosen.length })}
        </Button>
      </div>
    </div>
  )
}
