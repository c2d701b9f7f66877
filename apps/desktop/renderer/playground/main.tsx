import './mock-api'
import '../main/styles.css'
import { setupI18n } from '@lumet/shared/i18n/setup'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { StrictMode, Suspense, lazy, type ComponentType } from 'react'
import { createRoot } from 'react-dom/client'
import { initReactI18next } from 'react-i18next'
import { ThemeProvider } from '@/contexts/theme/ThemeProvider'

// Each file in samples/ shows one component or screen by its default export.
const samples = import.meta.glob<{ default: ComponentType }>('./samples/*.tsx')
const nameOf = (path: string) => path.replace('./samples/', '').replace('.tsx', '')

const query = new URLSearchParams(window.location.search)
void setupI18n([initReactI18next]).changeLanguage(query.get('language') ?? 'en')
const mode = query.get('theme') === 'dark' ? 'dark' : 'light'

function SampleList() {
  return (
    <ul className="p-4">
      {Object.keys(samples).map((path) => (
        <li key={path}>
          <a href={`?sample=${nameOf(path)}`}>{nameOf(path)}</a>
        </li>
      ))}
    </ul>
  )
}

const load = samples[`./samples/${query.get('sample')}.tsx`]
const Shown = load ? lazy(load) : SampleList

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <ThemeProvider defaultMode={mode} defaultColorTheme={query.get('colors') ?? undefined}>
        <TooltipProvider>
          <Suspense>
            <Shown />
          </Suspense>
        </TooltipProvider>
      </ThemeProvider>
    </StrictMode>,
  )
}
