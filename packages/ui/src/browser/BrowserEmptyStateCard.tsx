/*
 * Fills the place of a page with a title, a description, sample prompts as buttons and a safety
 * hint. It keeps no state: pressing a sample hands it to the owner, who decides what becomes of
 * it.
 */
import { BRAND } from '@lumet/shared/config/branding'
import { Globe } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button } from '../controls/Button'

export interface PromptSample {
  /** What stands on the button. */
  short: string
  /**
   * Shown as the button's tooltip and used as its React key, so no two samples in one list may
   * share it.
   */
  full: string
}

export interface BrowserEmptyStateCardProps<Sample extends PromptSample> {
  title: string
  description: string
  prompts: readonly Sample[]
  showExamplePrompts?: boolean
  showSafetyHint?: boolean
  /**
   * Gets the very object from prompts, so an owner whose samples carry further fields finds them
   * here with their types.
   */
  onPromptSelect: (sample: Sample) => void
}

/** In place of a page, until there is one. */
export function BrowserEmptyStateCard<Sample extends PromptSample>({
  title,
  description,
  prompts,
  showExamplePrompts = true,
  showSafetyHint = true,
  onPromptSelect,
}: BrowserEmptyStateCardProps<Sample>) {
  const { t } = useTranslation()
  return (
    <section className="m-auto flex max-w-md flex-col items-center gap-3 p-6 text-center">
      <Globe className="size-8 text-muted-foreground" strokeWidth={1.5} />
      <h2 className="text-base font-medium">{title}</h2>
      <p className="text-sm text-muted-foreground">{description}</p>
      {showExamplePrompts && (
        <div className="mt-1 flex flex-wrap justify-center gap-2">
          {prompts.map((sample) => (
            <Button
              key={sample.full}
              variant="outline"
              size="sm"
              title={sample.full}
              onClick={() => onPromptSelect(sample)}
            >
              {sample.short}
            </Button>
          ))}
        </div>
      )}
      {showSafetyHint && (
        <p className="mt-1 text-xs text-muted-foreground">
          {t('browser.safetyHint', { appName: BRAND.appName })}
        </p>
      )}
    </section>
  )
}
