import { ListChecks } from 'lucide-react'
import { memo, useDeferredValue } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { CollapsibleMarkdownProvider } from '../markdown/collapsible-sections'
import { Markdown } from '../markdown/Markdown'
import { ResponseActions, type ResponseActionsProps } from './ResponseActions'
import { StreamingPreview } from './StreamingPreview'

export interface ResponseCardProps extends ResponseActionsProps {
  animates?: boolean
  onOpenFile?: (path: string) => void
  onOpenUrl?: (url: string) => void
}

export const ResponseCard = memo(function ResponseCard({
  animates,
  onOpenFile,
  onOpenUrl,
  ...actions
}: ResponseCardProps) {
  const { t } = useTranslation()
  const { response, compactMode } = actions
  // Keys and clicks go first; the text may follow a moment later.
  const text = useDeferredValue(response.text)
  return (
    <CollapsibleMarkdownProvider>
      <article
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
          <StreamingPreview isStreaming={response.isStreaming}>
            <div data-search-root="response">
              <Markdown
                mode="full"
                collapsible
                isStreaming={response.isStreaming}
                onFileClick={onOpenFile}
                onUrlClick={onOpenUrl}
              >
                {text}
              </Markdown>
            </div>
          </StreamingPreview>
        </div>
        {!response.isStreaming && <ResponseActions {...actions} />}
      </article>
    </CollapsibleMarkdownProvider>
  )
})
