/*
 * Shows the changes to one file at a time as diffs, with a way to switch files if there are
 * several. `groupChanges` turns the flat list of changes into sections, and the key of the chosen
 * section decides which one is drawn. A wide frame offers the files as a column of buttons, a
 * narrow one as a select; both set the same key. The layout, unified or split, applies to all
 * files and is held by the caller or, failing that, here.
 */
import { Columns2, FilePenLine, FilePlus2, Rows2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { diffTexts, readUnifiedDiff, type Diff } from '../code/diff-rows'
import { DiffView, type DiffLayout } from '../code/HighlightedDiffViewer'
import { IconButton } from '../controls/IconButton'
import { cn } from '../lib/cn'
import { getLanguageFromPath } from '../lib/file-kinds'
import { groupChanges, type FileChange, type FileSection } from './file-change'
import { PreviewError, PreviewFrame, type PreviewProps } from './PreviewFrame'
import { PreviewHeaderBadge } from './PreviewHeader'

export interface DiffViewerSettings {
  layout?: DiffLayout
}

export interface MultiDiffPreviewOverlayProps extends PreviewProps {
  changes: FileChange[]
  /** All changes of a file together. */
  consolidated?: boolean
  /** The change that is shown first. */
  focusedChangeId?: string
  /** Kept here when the caller doesn't keep them. */
  diffViewerSettings?: DiffViewerSettings
  onDiffViewerSettingsChange?: (settings: DiffViewerSettings) => void
}

export function MultiDiffPreviewOverlay({
  changes,
  consolidated = false,
  focusedChangeId,
  diffViewerSettings,
  onDiffViewerSettingsChange,
  ...frame
}: MultiDiffPreviewOverlayProps) {
  const { t } = useTranslation()
  // Grouped again whenever `changes` is a new array, so a caller that builds it on each render
  // loses the benefit of the memo, here and in the file buttons.
  const files = useMemo(() => groupChanges(changes, consolidated), [changes, consolidated])
  const focused = files.find((file) => file.changes.some(({ id }) => id === focusedChangeId))
  const [chosenKey, setChosenKey] = useState<string>()
  // The reader's own choice comes first, then the file with the focused change, then the first
  // one. If new changes no longer contain the chosen key, the choice falls through to the next of
  // these instead of showing nothing.
  const file = files.find(({ key }) => key === chosenKey) ?? focused ?? files[0]

  const [ownSettings, setOwnSettings] = useState<DiffViewerSettings>({})
  // Settings from the caller win over those kept here. A caller that passes them must also take up
  // the ones reported by `onDiffViewerSettingsChange`, or the button has no visible effect.
  const settings = diffViewerSettings ?? ownSettings
  const layout = settings.layout ?? 'unified'
  const toggleLayout = () => {
    const next = { ...settings, layout: layout === 'split' ? 'unified' : 'split' } as const
    setOwnSettings(next)
    onDiffViewerSettingsChange?.(next)
  }

  // Without changes there is nothing to show. This has to stay below the hooks, which React needs
  // to run in the same order on each render.
  if (!file) return null
  // The badge follows the first change that neither failed nor is still open; if there is none, no
  // badge is shown.
  const firstMade = file.changes.find(({ error, isOpen }) => !error && !isOpen)
  // A file that was written whole and then edited still counts as new, since only that first
  // change is asked. A write that replaced a file counts as an edit.
  const isNew = firstMade && isWhole(firstMade) && !firstMade.replacesFile
  // The scrolling area is keyed by the file, so that another file begins at its top and not where
  // the last one was left.
  return (
    <PreviewFrame
      {...frame}
      title={file.filePath}
      filePath={file.filePath}
      badge={
        !firstMade ? undefined : isNew ? (
          <PreviewHeaderBadge icon={FilePlus2} label={t('diff.newFile')} variant="green" />
        ) : (
          <PreviewHeaderBadge icon={FilePenLine} label={t('diff.edited')} variant="orange" />
        )
      }
      actions={
        <IconButton
          icon={layout === 'split' ? Rows2 : Columns2}
          label={layout === 'split' ? t('diff.showUnified') : t('diff.showSplit')}
          onClick={toggleLayout}
        />
      }
      className="@container flex overflow-hidden"
    >
      {files.length > 1 && (
        <nav
          aria-label={t('diff.files')}
          className="w-64 shrink-0 overflow-y-auto border-r p-2 @max-2xl:hidden"
        >
          {files.map((each) => (
            <FileButton
              key={each.key}
              file={each}
              isShown={each === file}
              onClick={() => setChosenKey(each.key)}
            />
          ))}
        </nav>
      )}
      <div key={file.key} className="min-w-0 flex-1 overflow-auto pb-4" tabIndex={0}>
        {files.length > 1 && (
          <select
            value={file.key}
            aria-label={t('diff.files')}
            onChange={(event) => setChosenKey(event.target.value)}
            className="m-2 h-8 w-[calc(100%-1rem)] rounded-md border bg-background px-2 text-sm @2xl:hidden"
          >
            {files.map((each) => (
              <option key={each.key} value={each.key}>
                {each.filePath}
              </option>
            ))}
          </select>
        )}
        {file.changes.map((change, index) => (
          <ChangeView
            key={`${index} ${change.id}`}
            change={change}
            layout={layout}
            theme={frame.theme}
            className={cn(index > 0 && 'border-t pt-4')}
          />
        ))}
      </div>
    </PreviewFrame>
  )
}

/**
 * A missing original and an empty one count alike. Whether a file stood there before can't be told
 * from this, so the badge also asks for `replacesFile`.
 */
const isWhole = ({ toolType, original, unifiedDiff }: FileChange) =>
  toolType === 'Write' && !original && !unifiedDiff

/**
 * A ready-made diff takes precedence over the two texts, which are compared only without one.
 */
function diffOf({ toolType, original, modified, unifiedDiff }: FileChange): Diff {
  if (unifiedDiff) return readUnifiedDiff(unifiedDiff)
  // Where in the file an edit's texts stand, nobody knows.
  return { ...diffTexts(original, modified), isNumbered: toolType === 'Write' }
}

interface ChangeViewProps {
  change: FileChange
  layout: DiffLayout
  theme?: 'light' | 'dark'
  className?: string
}

function ChangeView({ change, layout, theme, className }: ChangeViewProps) {
  const { t } = useTranslation()
  // Kept for as long as the change is the same object, so that switching the layout doesn't
  // compare the texts again.
  const diff = useMemo(() => diffOf(change), [change])
  return (
    <section className={cn('pb-4', className)}>
      {change.error && <PreviewError title={t('diff.notApplied')} text={change.error} />}
      {(change.replacesFile || change.isEverywhere) && (
        <p className="px-4 py-2.5 text-sm text-muted-foreground">
          {t(change.replacesFile ? 'diff.replaced' : 'diff.everywhere')}
        </p>
      )}
      <DiffView
        diff={diff}
        // An old side that is empty only takes half of the room.
        layout={isWhole(change) ? 'unified' : layout}
        language={getLanguageFromPath(change.filePath)}
        theme={theme}
        className={cn(change.error && 'mt-4')}
      />
    </section>
  )
}

/**
 * One entry in the column of files: its name, the lines added and removed, and its folder below.
 */
function FileButton({
  file,
  isShown,
  onClick,
}: {
  file: FileSection
  isShown: boolean
  onClick: () => void
}) {
  // Changes that failed don't count. A single one that can't be counted empties the list for the
  // whole file, because a sum of the others would pass for the total; both sums are then 0 and
  // neither is shown.
  const diffs = useMemo(() => {
    const made = file.changes.filter(({ error }) => !error)
    // Nobody knows how many lines a whole new text has changed, nor in how many places an edit was made.
    return made.some(({ replacesFile, isEverywhere }) => replacesFile || isEverywhere) ? [] : made.map(diffOf)
  }, [file])
  // Adds up one side over all diffs of the file: two changes with 3 and 2 added lines give +5.
  const sum = (side: 'added' | 'removed') => diffs.reduce((total, diff) => total + diff[side], 0)
  // For `src/a/b.ts` the last slash is at 5, so the name starts at 6: `b.ts`, with `src/a/` as
  // folder. Without a slash, -1 + 1 gives 0, and the whole path is the name.
  const nameStart = file.filePath.lastIndexOf('/') + 1
  return (
    <button
      type="button"
      onClick={onClick}
      aria-current={isShown}
      title={file.filePath}
      className="flex w-full flex-col rounded-md px-2.5 py-1.5 text-left text-sm transition-colors hover:bg-foreground/5 aria-[current=true]:bg-foreground/8"
    >
      <span className="flex items-baseline gap-2">
        <span className="min-w-0 flex-1 truncate">{file.filePath.slice(nameStart)}</span>
        <span className="shrink-0 text-2xs tabular-nums">
          {sum('added') > 0 && <span className="text-success-text">+{sum('added')}</span>}{' '}
          {sum('removed') > 0 && <span className="text-destructive-text">−{sum('removed')}</span>}
        </span>
      </span>
      <span className="truncate text-2xs text-muted-foreground">{file.filePath.slice(0, nameStart)}</span>
    </button>
  )
}
