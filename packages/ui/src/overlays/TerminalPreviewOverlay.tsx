/*
 * Shows a command and its output in the common preview frame, for the shell as well as for
 * searches. The output goes through readTerminalText once, and the same text is then displayed and
 * offered for copying. A command or output that is empty is left out; a note stands in for missing
 * output unless there is an error to explain it.
 */
import { FileSearch, Files, Terminal } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { HighlightedCode } from '../code/HighlightedCode'
import { cn } from '../lib/cn'
import { readTerminalText } from '../lib/terminal-text'
import { PreviewFrame, type PreviewProps } from './PreviewFrame'
import { PreviewHeaderBadge } from './PreviewHeader'

export interface TerminalPreviewOverlayProps extends PreviewProps {
  command: string
  output: string
  /**
   * Shown only if it is given and not 0, so success and an unknown code look the same.
   */
  exitCode?: number
  toolType?: 'bash' | 'grep' | 'glob'
  description?: string
  error?: string
}

/**
 * The labels are translation keys. Without "as const", each variant would be a plain string, which
 * the badge does not accept.
 */
const BADGES = {
  bash: { icon: Terminal, label: 'preview.terminal', variant: 'gray' },
  grep: { icon: FileSearch, label: 'preview.textSearch', variant: 'purple' },
  glob: { icon: Files, label: 'preview.fileSearch', variant: 'purple' },
} as const

export function TerminalPreviewOverlay({
  command,
  output,
  exitCode,
  toolType = 'bash',
  description,
  error,
  ...frame
}: TerminalPreviewOverlayProps) {
  const { t } = useTranslation()
  // Blanks at the end are cut, so output of nothing but blanks becomes empty. It then counts as no
  // output below and, turned into undefined, leaves out the copy button.
  const text = useMemo(() => readTerminalText(output).trimEnd(), [output])
  const badge = BADGES[toolType]
  return (
    <PreviewFrame
      {...frame}
      title={description || command}
      badge={<PreviewHeaderBadge icon={badge.icon} label={t(badge.label)} variant={badge.variant} />}
      copyText={text || undefined}
      error={error}
      errorTitle={t('preview.commandFailed')}
    >
      <div className="flex flex-col gap-4 p-4">
        {command && (
          <pre className="m-0 flex gap-2.5 rounded-lg bg-muted px-3.5 py-2.5 text-sm shadow-thin">
            <code aria-hidden className="code-lines text-faint-foreground select-none">
              $
            </code>
            <HighlightedCode code={command} language="shell" theme={frame.theme} className="min-w-0 flex-1" />
          </pre>
        )}
        {exitCode !== undefined && exitCode !== 0 && (
          <p className="px-3.5 text-xs font-medium text-destructive-text">
            {t('preview.exitCode', { code: exitCode })}
          </p>
        )}
        {text ? (
          <pre className={cn('m-0 px-3.5')}>
            <HighlightedCode code={text} />
          </pre>
        ) : (
          !error && <p className="px-3.5 text-sm text-muted-foreground">{t('preview.noOutput')}</p>
        )}
      </div>
    </PreviewFrame>
  )
}
