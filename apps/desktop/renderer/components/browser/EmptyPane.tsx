/*
 * Fills a pane that has no page yet with a welcome card. Sample prompts appear only if the caller
 * passes `onPrompt`, which then gets the full text of the chosen sample; the docked panel does so,
 * the separate window doesn't.
 */
import { BrowserEmptyStateCard } from '@lumet/ui/browser/BrowserEmptyStateCard'
import { useTranslation } from 'react-i18next'
import { EMPTY_STATE_PROMPT_SAMPLES, type BrowserPromptSample } from './prompt-samples'

/** What a pane shows before its first page. */
export function EmptyPane({ onPrompt }: { onPrompt?: (prompt: string) => void }) {
  const { t } = useTranslation()
  return (
    <div className="absolute inset-0 flex overflow-auto bg-background">
      <BrowserEmptyStateCard<BrowserPromptSample>
        title={t('browser.readyTitle')}
        description={t('browser.readyDescription')}
        prompts={EMPTY_STATE_PROMPT_SAMPLES}
        showExamplePrompts={onPrompt !== undefined}
        onPromptSelect={({ full }) => onPrompt?.(full)}
      />
    </div>
  )
}
