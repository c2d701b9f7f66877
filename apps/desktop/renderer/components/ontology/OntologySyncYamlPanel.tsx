/*
 * Shows the YAML files of a database as tabs above an editor, with a toolbar to reload, pull, push
 * and save them. useYamlFiles holds the files, the edits, the selection and the outcome of each
 * action; the panel itself keeps only which question is open. Pull and push always go through the
 * confirm dialog, a reload only when there are edits to lose, and a save never asks. While busy is
 * set, the buttons that load, save or sync are disabled, so two of these actions cannot be started
 * here at once.
 */
import { Trans, useTranslation } from 'react-i18next'
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import { CircleCheck, RefreshCw } from 'lucide-react'
import { useState, type WheelEvent } from 'react'
import { HighlightedCodeEditor } from '@/components/code-editor/HighlightedCodeEditor'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { pickByArrows } from '@/lib/focus/pick-by-arrows'
import { useYamlFiles, type YamlFolder } from './use-yaml-files'

/**
 * Translation keys for the dialog, by action. The names pull and push are also handed to
 * yaml.sync, so they cannot be renamed here alone. An entry is spread into ConfirmDialog first and
 * its action and question are then replaced by the translated texts; the other way round, the bare
 * keys would show. Only isHarmless passes through as it stands.
 */
const QUESTIONS = {
  pull: {
    action: 'ontology.pull',
    question: 'ontology.pullQuestion',
  },
  push: {
    action: 'ontology.push',
    question: 'ontology.pushQuestion',
    isHarmless: true,
  },
  reload: {
    action: 'ontology.reload',
    question: 'ontology.reloadQuestion',
  },
}

/**
 * Lets an ordinary wheel move the row of tabs, whose scrollbar is hidden. A delta of 100 down and
 * 0 across moves the row by 100; one of 3 down and 40 across is mainly sideways already and is
 * left to the browser.
 */
function scrollSideways(event: WheelEvent<HTMLDivElement>): void {
  if (Math.abs(event.deltaY) > Math.abs(event.deltaX)) event.currentTarget.scrollLeft += event.deltaY
}

export interface OntologySyncYamlPanelProps extends YamlFolder {
  /** The data source as its user calls it. */
  sourceName: string
  /**
   * Called by a button that appears only once the hook reports the files as synced.
   */
  onDone: () => void
}

/** The semantic models of a database: to read, to edit, and to carry between files and the database. */
export function OntologySyncYamlPanel({ sourceName, onDone, ...folder }: OntologySyncYamlPanelProps) {
  const { t } = useTranslation()
  // What is left of the props is the YamlFolder part, so a field added to that type reaches the
  // hook without a change here.
  const yaml = useYamlFiles(folder)
  // An undefined busy means that nothing is under way; otherwise it names the action. Of error and
  // message only one shows at the foot, and the error wins.
  const { files, selected, busy, error, message } = yaml
  // The action that waits for an answer. Undefined means that no dialog is open.
  const [asked, setAsked] = useState<keyof typeof QUESTIONS>()
  // Put together on each render, even when no file is edited and the list in it is empty. Both
  // places that show it therefore check the number of edited files first.
  const unsaved = t('ontology.unsaved', { files: yaml.edited.join(', ') })
  // Loading and syncing lock the editor as well as the buttons. Saving locks only the buttons, so
  // typing can go on meanwhile.
  const isLoading = busy === 'loading'
  const isSyncing = busy === 'syncing'
  return (
    <div className="flex h-full min-h-0 flex-col">
      <div className="flex items-center gap-2 py-2">
        <IconButton
          icon={RefreshCw}
          label={t('ontology.reload')}
          disabled={busy !== undefined}
          className={cn('-ml-1.5', isLoading && '[&_svg]:animate-spin')}
          onClick={() => (yaml.edited.length > 0 ? setAsked('reload') : void yaml.load())}
        />
        <Button
          variant="outline"
          size="sm"
          title={t('ontology.pullAbout')}
          disabled={busy !== undefined}
          onClick={() => setAsked('pull')}
        >
          {t('ontology.pull')}
        </Button>
        <Button
          // Then the next step is what matters.
          variant={yaml.isSynced ? 'outline' : 'default'}
          size="sm"
          disabled={busy !== undefined || files.length === 0}
          onClick={() => setAsked('push')}
        >
          {isSyncing ? t('ontology.syncing') : t('ontology.push')}
        </Button>
        <span role="status" className="contents">
          {yaml.isSynced && (
            <span className="flex items-center gap-1 text-xs text-success-text">
              <CircleCheck className="size-3.5" />
              {t('ontology.synced')}
            </span>
          )}
        </span>
        {yaml.isSynced && yaml.edited.length > 0 && (
          <span className="min-w-0 truncate text-xs text-warning-text">{unsaved}</span>
        )}
        {isLoading && <span className="text-xs text-muted-foreground">{t('ontology.loading')}</span>}
        <span className="flex-1" />
        {yaml.canSave && (
          <Button
            variant="secondary"
            size="sm"
            disabled={busy !== undefined}
            onClick={() => void yaml.save()}
          >
            {busy === 'saving' ? t('ontology.saving') : t('ontology.save')}
          </Button>
        )}
        {yaml.isSynced && (
          <Button size="sm" onClick={onDone}>
            {t('ontology.done')}
          </Button>
        )}
      </div>
      {yaml.differing.length > 0 && (
        <p role="status" className="pb-2 text-xs text-warning-text">
          {t('ontology.differing', { models: yaml.differing.join(', ') })}
        </p>
      )}
      {files.length > 0 && (
        <div
          role="tablist"
          onKeyDown={pickByArrows}
          onWheel={scrollSideways}
          className="flex shrink-0 overflow-x-auto border-b border-border [scrollbar-width:none]"
        >
          {files.map((file) => (
            <button
              key={file.filename}
              type="button"
              role="tab"
              aria-selected={file.filename === selected}
              onClick={() => yaml.select(file.filename)}
              className="flex shrink-0 items-center gap-1.5 border-b-2 border-transparent px-3 py-1.5 text-xs text-muted-foreground hover:text-foreground aria-selected:border-accent aria-selected:text-foreground"
            >
              {file.filename}
              {yaml.edited.includes(file.filename) && (
                <span
                  className="size-1.5 rounded-full bg-accent"
                  role="img"
                  aria-label={t('ontology.edited')}
                />
              )}
            </button>
          ))}
        </div>
      )}
      <div className="min-h-0 flex-1">
        {selected ? (
          <HighlightedCodeEditor
            key={selected}
            value={yaml.content}
            language="yaml"
            label={selected}
            onChange={yaml.edit}
            // What is on its way takes the place of all edits.
            readOnly={isLoading || isSyncing}
          />
        ) : (
          !isLoading && (
            <p className="mx-auto max-w-md px-6 py-16 text-center text-sm text-muted-foreground">
              <Trans i18nKey="ontology.noFiles" components={{ b: <b /> }} />
            </p>
          )
        )}
      </div>
      {(error || message) && (
        <p
          role={error ? 'alert' : 'status'}
          className={cn(
            'max-h-40 shrink-0 overflow-y-auto border-t border-border px-4 py-2 text-xs break-words',
            error ? 'text-destructive-text' : 'text-success-text',
          )}
        >
          {error ?? message}
        </p>
      )}
      {asked && (
        <ConfirmDialog
          open
          {...QUESTIONS[asked]}
          action={t(QUESTIONS[asked].action)}
          question={t(QUESTIONS[asked].question, {
            place: `${sourceName} / ${folder.database}`,
            files: yaml.edited.join(', '),
          })}
          description={asked !== 'reload' && yaml.edited.length > 0 ? unsaved : undefined}
          onCancel={() => setAsked(undefined)}
          onConfirm={() => {
            // Closes the dialog at once and does not wait for the action. The next line can still
            // read asked, because this closure keeps the value from its own render.
            setAsked(undefined)
            // With reload ruled out, only pull or push is left for sync. The promise is dropped on
            // purpose: progress and outcome reach the panel through busy, error and message.
            void (asked === 'reload' ? yaml.load() : yaml.sync(asked))
          }}
        />
      )}
    </div>
  )
}
