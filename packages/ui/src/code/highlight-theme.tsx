/*
 * Settles the highlighter theme for code: a provider puts a name into a context, and the hook
 * reads it from there unless its caller names one.
 */
import { createContext, use, type ReactNode } from 'react'

const HighlightThemeContext = createContext<string | null>(null)

/** Names the highlighter's theme for all code below. */
export function HighlightThemeProvider({ theme, children }: { theme: string; children: ReactNode }) {
  return <HighlightThemeContext value={theme}>{children}</HighlightThemeContext>
}

export interface HighlightThemeOptions {
  theme?: 'light' | 'dark'
  /** Holds over the page's own. */
  highlighterTheme?: string
}

export function useHighlightTheme({ theme, highlighterTheme }: HighlightThemeOptions = {}): string {
  const pageTheme = use(HighlightThemeContext)
  // With neither name given, anything but 'dark' means the light theme.
  return highlighterTheme ?? pageTheme ?? (theme === 'dark' ? 'github-dark' : 'github-light')
}
