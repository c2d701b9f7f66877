import type { ComponentType } from 'react'
import { useTranslation } from 'react-i18next'
import type { AppState } from '@/atoms/window-state'
import type { Root } from './root'

/** What fills the window before it is ready. */
export const SCREENS: Record<Exclude<AppState, 'ready'>, ComponentType<{ root: Root }>> = {
  loading: Loading,
  onboarding: Loading,
  reauth: Loading,
  'workspace-picker': Loading,
}

/** Goes on with what the page shows while its code loads. */
function Loading() {
  const { t } = useTranslation()
  return <div className="loading-indicator" role="status" aria-label={t('common.loading')} />
}
