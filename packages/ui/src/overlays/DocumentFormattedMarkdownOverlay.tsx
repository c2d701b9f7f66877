/*
 * Draws a Markdown text as a centred column in a preview frame. The path of the file gives both
 * the title and the folder from which the names in the text are resolved; without a path, `folder`
 * is handed to the Markdown as it is. A given `typeBadge` takes precedence over the badge that
 * `variant` would bring, and a plain response has none.
 */
import { resolveBlockPath } from '@lumet/core/named-file'
import { ListChecks } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { usePlatform } from '../lib/platform-actions'
import { Markdown, type MarkdownProps } from '../markdown/Markdown'
import { PreviewFrame, type PreviewProps } from './PreviewFrame'
import { PreviewHeaderBadge, type PreviewHeaderBadgeProps } from './PreviewHeader'

export interface DocumentFormattedMarkdownOverlayProps extends PreviewProps {
  content: string
  title?: string
  filePath?: string
  /** From where the file, or else what the text names, is named. */
  folder?: string
  /** Where its writer worked: files are looked for there as well. */
  workingFolder?: string
  shownFiles?: MarkdownProps['shownFiles']
  isAnswer?: MarkdownProps['isAnswer']
  variant?: 'response' | 'plan'
  typeBadge?: PreviewHeaderBadgeProps
  error?: string
  errorTitle?: string
  /** The host's own are used without these. */
  onOpenUrl?: (url: string) => void
  onOpenFile?: (path: string) => void
}

/** Markdown as a document to read. */
export function DocumentFormattedMarkdownOverlay({
  content,
  title,
  filePath,
  folder,
  workingFolder,
  shownFiles,
  isAnswer,
  variant = 'response',
  typeBadge,
  error,
  errorTitle,
  onOpenUrl,
  onOpenFile,
  ...frame
}: DocumentFormattedMarkdownOverlayProps) {
  const { t } = useTranslation()
  const platform = usePlatform()
  // May still be undefined if the host has none either; the Markdown then gets no click handler
  // for files. The folder below is all of the path up to its last slash of either kind:
  // `docs/plans/a.md` gives `docs/plans/`, and a bare `a.md` gives an empty text, which is then
  // resolved against `folder`.
  const openFile = onOpenFile ?? platform.onOpenFile
  // What a file names lies beside it.
  const ownFolder = filePath && resolveBlockPath(/^.*[/\\]/.exec(filePath)?.[0] ?? '', folder)
  return (
    <PreviewFrame
      {...frame}
      title={filePath ?? title ?? headingOf(content) ?? t('preview.document')}
      filePath={filePath}
      badge={
        typeBadge ? (
          <PreviewHeaderBadge {...typeBadge} />
        ) : (
          variant === 'plan' && (
            <PreviewHeaderBadge icon={ListChecks} label={t('preview.plan')} variant="green" />
          )
        )
      }
      copyText={content || undefined}
      error={error}
      errorTitle={errorTitle}
    >
      <article className="mx-auto w-full max-w-3xl px-6 py-8">
        <Markdown
          mode="full"
          isAnswer={isAnswer}
          isLazy
          onUrlClick={onOpenUrl ?? platform.onOpenUrl}
          onFileClick={openFile && ((path) => openFile(resolveBlockPath(path, ownFolder)))}
          folder={ownFolder ?? folder}
          workingFolder={workingFolder}
          shownFiles={shownFiles}
        >
          {content}
        </Markdown>
      </article>
    </PreviewFrame>
  )
}

/**
 * Finds a title only if the text begins with a heading of level one to three, blank space aside.
 * "## The *big* plan" gives "The big plan"; a heading further down isn't looked for, and the
 * caller falls back to a general name.
 */
function headingOf(markdown: string): string | undefined {
  return /^#{1,3} +(.+)/.exec(markdown.trimStart())?.[1]?.replace(/[*`_]/g, '')
}
