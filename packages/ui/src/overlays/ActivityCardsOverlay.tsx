/*
 * Shows cards below each other in one preview frame, each with a heading for input or output, a
 * copy button, an error if there is one, and its content. The type of a card's data is looked at
 * twice: `textOfData` chooses what is copied and `CardContent` what is drawn, so a new type has to
 * be considered in both. The functions that open links are settled once at the top and handed down
 * to the Markdown, the one kind of content here that uses them.
 */
import { writeExactJson } from '@lumet/core/exact-json'
import { useTranslation } from 'react-i18next'
import { HighlightedCode } from '../code/HighlightedCode'
import { JsonTree } from '../code/JsonTree'
import { SqlResultTable } from '../tables/SqlResultTable'
import { CopyButton } from '../controls/CopyButton'
import { detectLanguage } from '../lib/detect-language'
import { getLanguageFromPath } from '../lib/file-kinds'
import { usePlatform } from '../lib/platform-actions'
import { readTerminalText } from '../lib/terminal-text'
import { Markdown } from '../markdown/Markdown'
import type { OverlayCard, OverlayData } from './activity-data'
import { PreviewError, PreviewFrame, type PreviewProps } from './PreviewFrame'

interface LinkOpeners {
  /** The host's own are used without these. */
  onOpenUrl?: (url: string) => void
  onOpenFile?: (path: string) => void
}

export interface ActivityCardsOverlayProps extends PreviewProps, LinkOpeners {
  cards: OverlayCard[]
  title: string
}

export function ActivityCardsOverlay({
  cards,
  title,
  onOpenUrl,
  onOpenFile,
  ...frame
}: ActivityCardsOverlayProps) {
  const { t } = useTranslation()
  const platform = usePlatform()
  const openers = {
    onOpenUrl: onOpenUrl ?? platform.onOpenUrl,
    onOpenFile: onOpenFile ?? platform.onOpenFile,
  }
  return (
    <PreviewFrame {...frame} title={title}>
      <div className="mx-auto flex w-full max-w-5xl flex-col gap-5 p-4">
        {cards.map(({ kind, data }, index) => (
          <section key={index} className="overflow-hidden rounded-lg shadow-minimal">
            <h2 className="flex h-9 items-center justify-between bg-muted pr-1.5 pl-3.5 text-xs font-medium text-muted-foreground">
              {kind === 'input' ? t('preview.input') : t('preview.output')}
              <CopyButton text={() => textOfData(data)} />
            </h2>
            {data.error && (
              <div className="pb-4">
                <PreviewError title={t('preview.toolFailed')} text={data.error} />
              </div>
            )}
            <CardContent data={data} openers={openers} />
          </section>
        ))}
      </div>
    </PreviewFrame>
  )
}

/**
 * The text for the copy button. It leaves out what is drawn around the content, such as the note
 * of a table, the exit code or the folder.
 */
function textOfData(data: OverlayData): string {
  switch (data.type) {
    case 'json':
      return writeExactJson(data.data, 2)
    case 'sql-table':
      return writeExactJson(data.rows, 2)
    // Goes through the same steps as the drawn output, so that the copied text matches what is
    // seen.
    case 'terminal':
      return readTerminalText(data.output).trimEnd()
    // Each type left over has to have a `content`; the type check fails here for a new one that
    // lacks it.
    default:
      return data.content
  }
}

/**
 * Four types return from within the switch. All others leave it and reach the lines below, where
 * they become code or Markdown.
 */
function CardContent({ data, openers }: { data: OverlayData; openers: LinkOpeners }) {
  const { t } = useTranslation()
  switch (data.type) {
    case 'json':
      return <JsonTree data={data.data} className="px-1.5 py-3" />
    case 'sql-table':
      return (
        <>
          <SqlResultTable
            rows={data.rows}
            columns={data.columns}
            toolName={data.title}
            className="max-h-[60vh]"
          />
          {data.note && <p className="px-3.5 py-2 text-xs text-muted-foreground">{data.note}</p>}
        </>
      )
    // An exit code is shown only if it is known and not 0, so a command that succeeded or whose
    // code is missing gets no line.
    case 'terminal':
      return (
        <>
          {data.exitCode !== undefined && data.exitCode !== 0 && (
            <p className="px-3.5 pt-3 text-xs font-medium text-destructive-text">
              {t('preview.exitCode', { code: data.exitCode })}
            </p>
          )}
          <CodeContent code={readTerminalText(data.output).trimEnd()} />
        </>
      )
    // The language comes from the path here, not from the content.
    case 'code':
      return (
        <>
          {data.directory && (
            <p className="px-3.5 pt-3 text-xs text-muted-foreground">
              {t('permission.inFolder', { folder: data.directory })}
            </p>
          )}
          <CodeContent code={data.content} language={getLanguageFromPath(data.filePath)} />
        </>
      )
  }
  // Only generic content is examined. Other types that get this far are drawn as Markdown,
  // whatever their text looks like.
  if (data.type === 'generic' && detectLanguage(data.content) !== 'markdown') {
    return <CodeContent code={data.content} language={detectLanguage(data.content)} />
  }
  return (
    <div className="px-4 py-3">
      <Markdown mode="full" onUrlClick={openers.onOpenUrl} onFileClick={openers.onOpenFile}>
        {data.content}
      </Markdown>
    </div>
  )
}

function CodeContent({ code, language }: { code: string; language?: string }) {
  // Without text there is no empty box: a command that fails with code 2 and prints nothing shows
  // just the line with its code.
  if (!code) return null
  return (
    <pre className="m-0 overflow-x-auto px-3.5 py-3">
      <HighlightedCode code={code} language={language} />
    </pre>
  )
}
