import { useTranslation } from 'react-i18next'

/** Runs along the lower edge of the bar that it stands in. */
export function ProgressStrip() {
  const { t } = useTranslation()
  return (
    <div
      role="progressbar"
      aria-label={t('browser.loadingPage')}
      className="absolute inset-x-0 -bottom-px h-0.5 overflow-hidden"
    >
      <div className="h-full w-2/5 animate-slide-through bg-accent" />
    </div>
  )
}
