import { BookOpen, FilePenLine } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { HighlightedCodeViewer } from '../code/HighlightedCodeViewer'
import { getLanguageFromPath } from '../lib/file-kinds'
import { PreviewFrame, type PreviewProps } from './PreviewFrame'
import { PreviewHeaderBadge } from './PreviewHeader'

export interface CodePreviewOverlayProps extends PreviewProps {
  content: string
  filePath: string
  /** No such file is there: the path only names the text. */
  isUnsaved?: boolean
  /** Told by the path when not given. */
  language?: string
  mode?: 'read' | 'write'
  /** The number of the first line shown, in a file of which only a part was read. */
  startLine?: number
  totalLines?: number
  numLines?: number
  /** The command that read the file, if one did. */
  command?: string
  error?: string
}

export function CodePreviewOverlay({
  content,
  filePath,
  isUnsaved,
  language,
  mode = 'read',
  startLine = 1,
  totalLines,
  numLines,
  command,
  error,
  ...frame
}: CodePreviewOverlayProps) {
  const { t } = useTranslation()
  const isPart = numLines !== undefined && totalLines !== undefined && numLines < totalLines
  const lines = isPart
    ? t('preview.linesOf', { first: startLine, last: startLine + numLines - 1, total: totalLines })
    : undefined
  return (
    <PreviewFrame
      {...frame}
      title={filePath}
      subtitle={[lines, command].filter(Boolean).join(' · ')}
      filePath={isUnsaved ? undefined : filePath}
      badge={
        mode === 'write' ? (
          <PreviewHeaderBadge icon={FilePenLine} label={t('preview.write')} variant="orange" />
        ) : (
          <PreviewHeaderBadge icon={BookOpen} label={t('preview.read')} variant="blue" />
        )
      }
      copyText={content || undefined}
      error={error}
      errorTitle={mode === 'write' ? t('preview.writeFailed') : t('preview.readFailed')}
      className="overflow-hidden"
    >
      {(content || !error) && (
        <HighlightedCodeViewer
          code={content}
          language={getLanguageFromPath(filePath, language)}
          firstLine={startLine}
          theme={frame.theme}
        />
      )}
    </PreviewFrame>
  )
}
