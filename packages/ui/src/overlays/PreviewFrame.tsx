/*
 * Builds what the previews share: a header, notices below it and a scrolling area for the
 * children. PreviewFrame puts these same parts either into a fullscreen overlay or, when embedded,
 * into a section that fills its parent. What can be done with a file depends on both a path and
 * the actions that usePlatform supplies. An error stands above the children and does not replace
 * them.
 */
import { FolderOpen, SquareArrowOutUpRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../controls/Button'
import { CopyButton } from '../controls/CopyButton'
import { IconButton } from '../controls/IconButton'
import { cn } from '../lib/cn'
import type { CopySource } from '../lib/copy-with-sheet'
import { usePlatform } from '../lib/platform-actions'
import { readTerminalText } from '../lib/terminal-text'
import { FullscreenOverlayBase } from './FullscreenOverlayBase'
import { PreviewHeader } from './PreviewHeader'

/** What every preview takes. */
export interface PreviewProps {
  isOpen: boolean
  onClose: () => void
  /**
   * The frame itself does not read it; an overlay can pass it on to its content, as the terminal
   * one does for its command.
   */
  theme?: 'light' | 'dark'
  /** Fills its parent instead of covering the window. */
  embedded?: boolean
  /** The file goes on: its own program shows the rest. */
  isCut?: boolean
}

export interface PreviewFrameProps extends PreviewProps {
  title: string
  subtitle?: string
  badge?: ReactNode
  /** Offers to open and to show the file itself. */
  filePath?: string
  /**
   * Only undefined leaves out the copy button. An empty string would still show it, so a caller
   * with nothing to copy has to pass undefined.
   */
  copyText?: CopySource
  actions?: ReactNode
  error?: string
  /** What stands above the error's own text. */
  errorTitle?: string
  className?: string
  children?: ReactNode
}

export function PreviewFrame({
  isOpen,
  onClose,
  embedded,
  isCut,
  title,
  subtitle,
  badge,
  filePath,
  copyText,
  actions,
  error,
  errorTitle,
  className,
  children,
}: PreviewFrameProps) {
  // Made before the choice below, so that both ways of showing it stay alike.
  const content = (
    <>
      <PreviewHeader
        title={title}
        subtitle={subtitle}
        badge={badge}
        onClose={onClose}
        actions={
          <>
            {actions}
            {copyText !== undefined && <CopyButton text={copyText} />}
            {filePath && <FileActions path={filePath} />}
          </>
        }
      />
      {isCut && filePath && <CutNotice path={filePath} />}
      {error && <PreviewError title={errorTitle} text={error} />}
      <div
        data-slot="preview-content"
        tabIndex={-1}
        className={cn(
          'relative min-h-0 flex-1 overflow-auto -outline-offset-2 outline-ring focus-visible:outline-2',
          className,
        )}
      >
        {children}
      </div>
    </>
  )
  // The fullscreen base is rendered even when closed and gets isOpen to act on. The embedded
  // section has nothing around it that does so, which is why it returns null itself.
  if (!embedded) {
    return (
      <FullscreenOverlayBase isOpen={isOpen} onClose={onClose} title={title}>
        {content}
      </FullscreenOverlayBase>
    )
  }
  if (!isOpen) return null
  return (
    <section aria-label={title} className="flex size-full min-h-0 flex-col bg-background">
      {content}
    </section>
  )
}

/**
 * Each button depends on its own platform action, so one, both or neither may appear. Without a
 * name for the file manager, the label takes a general translated one.
 */
function FileActions({ path }: { path: string }) {
  const { t } = useTranslation()
  const { onOpenFileExternal, onRevealInFinder, fileManagerName } = usePlatform()
  return (
    <>
      {onOpenFileExternal && (
        <IconButton
          icon={SquareArrowOutUpRight}
          label={t('preview.openInApp')}
          onClick={() => onOpenFileExternal(path)}
        />
      )}
      {onRevealInFinder && (
        <IconButton
          icon={FolderOpen}
          label={t('chat.showInFileManager', { fileManager: fileManagerName ?? t('preview.fileManager') })}
          onClick={() => onRevealInFinder(path)}
        />
      )}
    </>
  )
}

/**
 * The text stays where the platform cannot open files; only the button goes. PreviewFrame shows
 * this only with a path, so isCut alone has no effect.
 */
function CutNotice({ path }: { path: string }) {
  const { t } = useTranslation()
  const { onOpenFileExternal } = usePlatform()
  return (
    <div
      role="status"
      className="flex shrink-0 items-center justify-between gap-3 bg-info/10 py-1.5 pr-2.5 pl-4 text-sm"
    >
      {t('preview.onlyStart')}
      {onOpenFileExternal && (
        <Button variant="outline" size="sm" onClick={() => onOpenFileExternal(path)}>
          {t('preview.openInApp')}
        </Button>
      )}
    </div>
  )
}

/**
 * Also used by PdfPages, for bytes that were loaded but could not be opened as a PDF. A missing
 * title falls back to a general one, but an empty string would stay empty. Long text scrolls
 * within its own box, so that it cannot push the content out of view.
 */
export function PreviewError({ title, text }: { title?: string; text: string }) {
  const { t } = useTranslation()
  return (
    <div role="alert" className="mx-4 mt-4 shrink-0 rounded-lg bg-destructive/8 px-3.5 py-3 text-sm">
      <p className="font-medium text-destructive-text">{title ?? t('common.errorLoadingContent')}</p>
      <p className="mt-1 max-h-60 overflow-auto font-mono text-xs wrap-anywhere whitespace-pre-wrap text-foreground/85">
        {readTerminalText(text)}
      </p>
    </div>
  )
}
