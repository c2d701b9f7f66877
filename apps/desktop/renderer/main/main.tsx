/*
 * Starts the main window's page. The setup calls run once, in order, before React draws `Page`
 * inside a jotai store and the crash boundary.
 */
import './styles.css'
import { BRAND } from '@lumet/shared/config/branding'
import { setupI18n } from '@lumet/shared/i18n/setup'
import LanguageDetector from 'i18next-browser-languagedetector'
import { Provider } from 'jotai'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { initReactI18next } from 'react-i18next'
import { followLanguage } from '@/lib/follow-language'
import { followHands } from '@/lib/focus/go-on'
import { followLostFocus } from '@/lib/focus/lost-focus'
import { reportLanguage } from '@/lib/report-language'
import { reportConsoleErrors } from '@/lib/logging/error-reporter'
import { renewStorage } from '@/lib/storage/renew-storage'
import { CrashBoundary } from './CrashBoundary'
import { Page } from './Page'

// Comes first, so that languages are detected and texts ready before anything reports, follows or
// draws them.
setupI18n([new LanguageDetector(), initReactI18next])
reportLanguage()
followLanguage()
document.title = BRAND.appName
reportConsoleErrors()
followLostFocus()
followHands()
renewStorage()

/**
 * Without this element nothing is drawn, though the setup above has already run. Errors thrown up
 * there are outside of `CrashBoundary`.
 */
const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <CrashBoundary>
        <Provider>
          <Page />
        </Provider>
      </CrashBoundary>
    </StrictMode>,
  )
}
