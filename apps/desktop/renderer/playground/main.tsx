/*
 * Starts the page and picks from the query what to show: a sample by its file name, else a single
 * entry, else the whole gallery. The mock API comes first because modules run in the order of
 * their imports.
 */
import './mock-api'
import '../main/styles.css'
import { setupI18n } from '@lumet/shared/i18n/setup'
import { Toaster } from '@lumet/ui/controls/Toaster'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { StrictMode, Suspense, lazy, type ComponentType } from 'react'
import { createRoot } from 'react-dom/client'
import { initReactI18next } from 'react-i18next'
import { ThemeProvider } from '@/contexts/theme/ThemeProvider'

// Each file in samples/ shows a whole screen, or what takes several components, by its default export.
const samples = import.meta.glob<{ default: ComponentType }>('./samples/*.tsx')

const query = new URLSearchParams(window.location.search)
void setupI18n([initReactI18next]).changeLanguage(query.get('language') ?? 'en')
const theme = query.get('theme')
/**
 * Any value other than dark and light counts as no choice, so the default mode below applies.
 */
const mode = theme === 'dark' || theme === 'light' ? theme : undefined

/**
 * Without a sample in the query the key ends in null.tsx, which finds nothing unless a file has
 * that name.
 */
const load = samples[`./samples/${query.get('sample')}.tsx`]
const isAlone = load || query.has('entry')
const Shown = lazy(
  load ??
    (query.has('entry') ? () => import('./gallery/EntryAlone') : () => import('./gallery/PlaygroundApp')),
)

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <ThemeProvider
        defaultMode={mode ?? (isAlone ? 'light' : undefined)}
        defaultColorTheme={query.get('colors') ?? undefined}
      >
        <TooltipProvider>
          <Suspense>
            <Shown />
          </Suspense>
          {!load && <Toaster />}
        </TooltipProvider>
      </ThemeProvider>
    </StrictMode>,
  )
}
