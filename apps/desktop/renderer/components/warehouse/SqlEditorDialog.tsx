/*
 * Holds the SQL console: an editor, its buttons, and the results of the queries that were run. The
 * text lives here and is stored at each change, while `useSqlRuns` owns the running query and the
 * result tabs. Buttons and keys hand the current text to `runs`, whose active tab then feeds the
 * result area, the status line and the error mark in the editor. The table names for completion
 * come separately, from `useSchemaNamespace`.
 */
import { useTranslation } from 'react-i18next'
import { Button } from '@lumet/ui/controls/Button'
import { Dialog, DialogContent, DialogTitle } from '@lumet/ui/controls/Dialog'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Database, Gauge, Play, WandSparkles, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { formatHotkey } from '@/actions/hotkeys'
import { useBoundDataSource } from '@/hooks/use-bound-data-source'
import { useDataSources } from '@/hooks/use-data-sources'
import { keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { get, KEYS, set } from '@/lib/storage/local-storage'
import { formatSql } from '@/lib/warehouse/format-sql'
import { countTables } from '@/lib/warehouse/schema-namespace'
import type { SqlTarget } from '@/lib/warehouse/sql-target'
import { clearName } from '@lumet/shared/warehouse/short-place'
import { SqlCodeEditor } from './SqlCodeEditor'
import { SqlResultArea } from './SqlResultArea'
import { SqlResultTabs } from './SqlResultTabs'
import { useSchemaNamespace } from './use-schema-namespace'
import { useSqlRuns } from './use-sql-runs'

export interface SqlEditorDialogProps extends SqlTarget {
  open: boolean
  onClose: () => void
}

/**
 * The key under which the text is kept among the begun forms; reading and writing must use the
 * same one.
 */
const FORM = 'text of the SQL console'
const EXAMPLE = 'SELECT * FROM pg_catalog.pg_tables LIMIT 10'

/**
 * Finds the editor by its editable element, as `SqlCodeEditor` hands out no ref. Callers must
 * expect nothing to be found.
 */
const findEditor = (within: Element | null) => within?.querySelector<HTMLElement>('[contenteditable]')

/** Reads a database. What was typed and found is there again in the page's next console. */
export function SqlEditorDialog({ open, onClose, ...target }: SqlEditorDialogProps) {
  const { t } = useTranslation()
  // The begun form comes first, then the text in local storage, then the example. The function
  // form reads them at the first render only, so later changes in storage do not overwrite what is
  // being typed.
  const [text, setText] = useState(() => readBegunForm<string>(FORM) ?? String(get(KEYS.sqlText, EXAMPLE)))
  useEffect(() => {
    keepBegunForm(FORM, text)
    // For the time after a restart; until then each window has its own.
    set(KEYS.sqlText, text)
  }, [text])
  const bound = useBoundDataSource(target.workspaceId)
  const sources = useDataSources()
  // Undefined while the sources load, null when they are loaded and none has the id. The two stay
  // apart so that a missing source is not taken for one still on its way.
  const chosen = sources && (sources.find(({ id }) => id === target.dataSourceId) ?? null)
  // With a `dataSourceId` the bound source is never used, not even when that id is not found.
  // Otherwise a query could go to another database than the one asked for.
  const source = target.dataSourceId ? chosen : bound
  const runs = useSqlRuns(target, source)
  const schema = useSchemaNamespace(target, open)
  // Stops the running query before the parent is told. Escape is held back and the dialog has no
  // `onOpenChange`, so within the dialog the close button is the way out.
  const close = () => {
    runs.stop()
    onClose()
  }
  // Undefined during a run, which takes away the old error mark and empties the status line. The
  // new outcome is then a change that a screen reader announces.
  const finished = runs.running ? undefined : runs.active
  // Carries the text it was found in beside the index. The mark is passed on only while the editor
  // holds that same text: one more letter removes it, and taking the letter back restores it.
  const wrong = finished?.errorPlace
  // Governs the three buttons only. The key in the editor calls `runs.execute` without asking
  // this.
  const isIdle = !runs.running && text.trim() !== ''

  return (
    <Dialog open={open}>
      <DialogContent
        showCloseButton={false}
        aria-describedby={undefined}
        // A stray click or key must not take the work away.
        onEscapeKeyDown={(event) => event.preventDefault()}
        onOpenAutoFocus={(event) => {
          // Otherwise the dialog would choose the focus itself, and its first control is the close
          // button.
          event.preventDefault()
          const field = findEditor(event.currentTarget as HTMLElement)
          if (!field) return
          field.focus()
          // What is typed takes the example's place.
          if (text === EXAMPLE) getSelection()?.selectAllChildren(field)
        }}
        onCloseAutoFocus={() => dispatchFocusInputEvent()}
        className="h-[85vh] w-[92vw] max-w-6xl p-4"
      >
        <header className="flex items-center gap-2">
          <Database className="size-4 text-muted-foreground" />
          <DialogTitle className="text-base">SQL Editor</DialogTitle>
          {source && (
            <span className="text-sm text-muted-foreground">
              {clearName(source, sources ?? [])} / {target.database ?? source.database}
            </span>
          )}
          {schema && (
            <span className="text-xs text-muted-foreground">
              · {countTables(schema)} {countTables(schema) === 1 ? 'table' : 'tables'} loaded for autocomplete
            </span>
          )}
          <IconButton icon={X} label={t('common.close')} onClick={close} className="ml-auto" />
        </header>
        <SqlCodeEditor
          value={text}
          onChange={setText}
          onExecute={() => runs.execute(text)}
          schema={schema}
          errorPlace={wrong?.text === text ? wrong.index : undefined}
          placeholder="Enter SQL query..."
          className="max-h-[35vh]"
        />
        <div
          className="flex flex-wrap items-center justify-end gap-2"
          // A button that works can't be pressed, and would lose the focus: the keys go on in the text.
          onClick={({ currentTarget, target }) => {
            // Clicks in the gaps of the row have the row itself as target and are left alone. A
            // button's own handler has already run, since the click bubbles up to here. The search
            // begins at the parent because the editor is a sibling of this row. `target` is the
            // clicked element here, not the SQL target of the component.
            if (target !== currentTarget) findEditor(currentTarget.parentElement)?.focus()
          }}
        >
          <span className="mr-auto text-xs text-muted-foreground">
            {formatHotkey('mod+enter')} to execute · {t('codeEditor.tabHint')}
          </span>
          <Button variant="ghost" size="sm" disabled={!isIdle} onClick={() => setText(formatSql(text))}>
            <WandSparkles />
            Format
          </Button>
          <Button variant="outline" size="sm" disabled={!isIdle} onClick={() => runs.explain(text)}>
            {runs.running?.kind === 'explain' ? <Spinner /> : <Gauge />}
            Explain
          </Button>
          <Button size="sm" disabled={!isIdle} onClick={() => runs.execute(text)}>
            {runs.running?.kind === 'execute' ? <Spinner /> : <Play />}
            Execute
          </Button>
        </div>
        {runs.leftOutFor !== undefined && runs.leftOutFor !== text.trim() && (
          <p role="alert" className="text-sm text-warning-text">
            {t('sqlConsole.notRun')}
          </p>
        )}
        {runs.tabs.length > 0 && (
          <SqlResultTabs
            tabs={runs.tabs}
            activeId={runs.active?.id}
            onSelect={runs.setActiveId}
            onRemove={runs.removeTab}
          />
        )}
        <p role="status" className="sr-only">
          {finished &&
            !finished.error &&
            (finished.explainPlan === undefined
              ? t('datatable.rowCount', { count: finished.rows.length })
              : 'Execution plan')}
        </p>
        <div className="min-h-60 flex-1 overflow-auto">
          <SqlResultArea tab={runs.active} runningSince={runs.running?.since} />
        </div>
      </DialogContent>
    </Dialog>
  )
}
