/*
 * Starts the page of a browser window: it sets up translations, then draws the toolbar's window
 * inside theme and tooltip providers. Unlike the main page, it passes the theme no workspace.
 */
import './styles.css'
import { setupI18n } from '@lumet/shared/i18n/setup'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { Toaster } from '@lumet/ui/controls/Toaster'
import LanguageDetector from 'i18next-browser-languagedetector'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { initReactI18next } from 'react-i18next'
import { BrowserWindow } from '@/components/browser/BrowserWindow'
import { ThemeProvider } from '@/contexts/theme/ThemeProvider'
import { followLanguage } from '@/lib/follow-language'
import { CrashBoundary } from './CrashBoundary'

// Must come before the drawing, since components ask for texts in their first render.
setupI18n([new LanguageDetector(), initReactI18next])
followLanguage()

// `CrashBoundary` is outside the providers so that their failures are caught too.
createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <CrashBoundary>
      <ThemeProvider>
        <TooltipProvider>
          <BrowserWindow toolbar={window.browserToolbar} />
          {/* Below the toolbar, whose address may be what is wrong. */}
          <Toaster top={64} />
        </TooltipProvider>
      </ThemeProvider>
    </CrashBoundary>
  </StrictMode>,
)
