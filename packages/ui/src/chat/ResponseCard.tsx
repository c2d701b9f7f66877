/*
 * Draws one answer as a card: a header if it is a plan, the text, and the row of actions once
 * streaming has ended. ResponseCard defers the text and hands it on with the single fields of
 * `response`, so a new response object with equal fields draws the frame again but not the
 * memoized ResponseText. From there the text goes through StreamingPreview, which may cut its
 * height, and AnnotationLayer, which handles marked passages, into Markdown.
 */
import { ListChecks } from 'lucide-react'
import { memo, useDeferredValue, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { CollapsibleMarkdownProvider } from '../markdown/collapsible-sections'
import { Markdown } from '../markdown/Markdown'
import type { BrokenChart } from '../markdown/markdown-context'
import {
  AnnotationLayer,
  type AnnotationCallbacks,
  type OpenAnnotationRequest,
} from './annotations/AnnotationLayer'
import { nameShownFiles } from './name-shown-files'
import { ResponseActions, type ResponseActionsProps } from './ResponseActions'
import { StreamingPreview } from './StreamingPreview'
import type { ResponseContent } from './turn-types'

/**
 * Shared by the card and ResponseText. A setting added here reaches the text only if the card
 * takes it out of its props, puts it into `settings`, and ResponseText takes it out again.
 */
interface ResponseTextSettings {
  sessionId?: string
  /** Where blocks find the files that they name without a folder. */
  sessionFolderPath?: string
  /** In which the agent worked. */
  workingFolder?: string
  sendMessageKey?: 'enter' | 'cmd-enter'
  openAnnotationRequest?: OpenAnnotationRequest
  /**
   * Compared by identity in ResponseText, so a new object on each draw would have the whole text
   * drawn again. TurnCard passes its one `callbacks` object.
   */
  annotationCallbacks: AnnotationCallbacks
  onChartError?: (chart: BrokenChart) => void
  onOpenFile?: (path: string) => void
  onOpenUrl?: (url: string) => void
}

export interface ResponseCardProps extends ResponseActionsProps, ResponseTextSettings {
  animates?: boolean
}

export const ResponseCard = memo(function ResponseCard({
  sessionId,
  sessionFolderPath,
  workingFolder,
  animates,
  sendMessageKey,
  openAnnotationRequest,
  annotationCallbacks,
  onChartError,
  onOpenFile,
  onOpenUrl,
  ...actions
}: ResponseCardProps) {
  // A new object on each draw, but it is spread below, so memo compares the nine values one by
  // one. Passed as a single prop it would differ each time.
  const settings = {
    sessionId,
    sessionFolderPath,
    workingFolder,
    sendMessageKey,
    openAnnotationRequest,
    annotationCallbacks,
    onChartError,
    onOpenFile,
    onOpenUrl,
  }
  const { t } = useTranslation()
  // Read from `actions` and not taken out above, so that both still reach ResponseActions through
  // the spread.
  const { response, compactMode } = actions
  // Keys and clicks go first; the text may follow a moment later.
  const text = useDeferredValue(response.text)
  // When streaming ends, `isStreaming` turns false at once while `text` may be the former one for
  // a moment. ResponseActions gets `response` itself, which isn't deferred.
  return (
    <CollapsibleMarkdownProvider>
      <article
        aria-label={t('chat.answer')}
        className={cn(
          'rounded-xl bg-background-elevated shadow-minimal',
          animates && 'animate-fade-in',
          compactMode ? 'text-sm' : 'text-base',
        )}
      >
        {response.isPlan && (
          <header className="flex items-center gap-2 border-b px-5 py-2.5 text-sm font-medium">
            <ListChecks className="size-4 text-accent-text" />
            {t('turnCard.plan')}
          </header>
        )}
        <div className={compactMode ? 'px-3 py-2.5' : 'px-5 py-4'}>
          <ResponseText
            text={text}
            isPlan={response.isPlan}
            isStreaming={response.isStreaming}
            messageId={response.messageId}
            annotations={response.annotations}
            shownFiles={response.shownFiles}
            {...settings}
          />
        </div>
        {!response.isStreaming && <ResponseActions {...actions} />}
      </article>
    </CollapsibleMarkdownProvider>
  )
})

interface ResponseTextProps
  extends
    ResponseTextSettings,
    Pick<ResponseContent, 'text' | 'isPlan' | 'isStreaming' | 'messageId' | 'annotations' | 'shownFiles'> {}

/** Drawn only when the text follows. */
const ResponseText = memo(function ResponseText({
  text,
  isPlan,
  isStreaming,
  messageId,
  annotations,
  shownFiles,
  sessionId,
  sessionFolderPath,
  workingFolder,
  sendMessageKey,
  openAnnotationRequest,
  annotationCallbacks,
  onChartError,
  onOpenFile,
  onOpenUrl,
}: ResponseTextProps) {
  // Keeps the same value for Markdown when ResponseText is drawn for another reason, such as a new
  // `openAnnotationRequest`.
  const namedFiles = useMemo(() => nameShownFiles(text, shownFiles), [text, shownFiles])
  // The message id is held back while streaming. Without it AnnotationLayer ignores selections,
  // whose offsets would count in a text that still grows, and leaves a request to show an
  // annotation waiting: its effect runs again when the id arrives.
  return (
    <StreamingPreview isStreaming={isStreaming}>
      <AnnotationLayer
        sessionId={sessionId}
        messageId={isStreaming ? undefined : messageId}
        annotations={annotations}
        sendMessageKey={sendMessageKey}
        openAnnotationRequest={openAnnotationRequest}
        {...annotationCallbacks}
      >
        <Markdown
          mode="full"
          isAnswer={!isPlan}
          collapsible
          isStreaming={isStreaming}
          onFileClick={onOpenFile}
          onUrlClick={onOpenUrl}
          folder={sessionFolderPath}
          workingFolder={workingFolder}
          shownFiles={namedFiles}
          onChartError={onChartError}
        >
          {text}
        </Markdown>
      </AnnotationLayer>
    </StreamingPreview>
  )
})
