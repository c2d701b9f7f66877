import { useTranslation } from 'react-i18next'
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import { CircleCheck, RefreshCw } from 'lucide-react'
import { useState, type WheelEvent } from 'react'
import { HighlightedCodeEditor } from '@/components/code-editor/HighlightedCodeEditor'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { useYamlFiles, type SyncDirection, type YamlFolder } from './use-yaml-files'

const QUESTIONS = {
  pull: {
    action: 'Pull from DB',
    question: 'Pull semantic views from DB into local YAML files? Local YAML files will be overwritten.',
  },
  push: {
    action: 'Sync to DB',
    question: 'Sync YAML files from disk into semantic.views?',
    isHarmless: true,
  },
}

function scrollSideways(event: WheelEvent<HTMLDivElement>): void {
  if (Math.abs(event.deltaY) > Math.abs(event.deltaX)) event.currentTarget.scrollLeft += event.deltaY
}

export interface OntologySyncYamlPanelProps extends YamlFolder {
  onDone: () => void
}

/** The semantic models of a database: to read, to edit, and to carry between files and the database. */
export function OntologySyncYamlPanel({ host, database, onDone }: OntologySyncYamlPanelProps) {
  const { t } = useTranslation()
  const yaml = useYamlFiles({ host, database })
  const { files, selected, busy, error, message } = yaml
  const [asked, setAsked] = useState<SyncDirection>()
  const isLoading = busy === 'loading'
  const isSyncing = busy === 'syncing'
  return (
    <div className="flex h-full min-h-0 flex-col">
      <div className="flex items-center gap-2 py-2">
        <IconButton
          icon={RefreshCw}
          label="Reload from disk"
          disabled={busy !== undefined}
          className={cn('-ml-1.5', isLoading && '[&_svg]:animate-spin')}
          onClick={() => void yaml.load()}
        />
        <Button
          variant="outline"
          size="sm"
          title="Pull semantic views from DB into local YAML files"
          disabled={busy !== undefined}
          onClick={() => setAsked('pull')}
        >
          Pull from DB
        </Button>
        <Button
          // Then the next step is what matters.
          variant={yaml.isSynced ? 'outline' : 'default'}
          size="sm"
          disabled={busy !== undefined || files.length === 0}
          onClick={() => setAsked('push')}
        >
          {isSyncing ? 'Syncing...' : 'Sync to DB'}
        </Button>
        {yaml.isSynced && (
          <span className="flex items-center gap-1 text-xs text-success-text">
            <CircleCheck className="size-3.5" />
            Synced
          </span>
        )}
        {isLoading && <span className="text-xs text-muted-foreground">Loading...</span>}
        <span className="flex-1" />
        {yaml.isSynced && yaml.canSave && (
          <Button
            variant="secondary"
            size="sm"
            disabled={busy !== undefined}
            onClick={() => void yaml.save()}
          >
            {busy === 'saving' ? 'Saving...' : 'Save'}
          </Button>
        )}
        {yaml.isSynced && (
          <Button size="sm" onClick={onDone}>
            Done
          </Button>
        )}
      </div>
      {files.length > 0 && (
        <div
          role="tablist"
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
              {yaml.isDirty(file) && (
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
          />
        ) : (
          !isLoading && (
            <p className="mx-auto max-w-md px-6 py-16 text-center text-sm text-muted-foreground">
              No local YAML files for this database yet. Click <b>Pull from DB</b> to fetch them from
              semantic.views, or complete Step 2 (Generate) first.
            </p>
          )
        )}
      </div>
      {(error || message) && (
        <p
          role={error ? 'alert' : 'status'}
          className={cn(
            'shrink-0 border-t border-border px-4 py-2 text-xs break-words',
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
          onCancel={() => setAsked(undefined)}
          onConfirm={() => {
            setAsked(undefined)
            void yaml.sync(asked)
          }}
        />
      )}
    </div>
  )
}
