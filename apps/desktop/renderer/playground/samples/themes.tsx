/*
 * Changes the theme through the theme context and keeps no state of its own. The buttons call the
 * context's setters, and the text and code block below show what came of it.
 */
import { Button } from '@lumet/ui/controls/Button'
import { CodeBlock } from '@lumet/ui/markdown/CodeBlock'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { BUNDLED_THEMES } from '@/contexts/theme/load-preset'
import { useTheme } from '@/contexts/theme/theme-context'

/**
 * Mixes keywords, a call, a comment, a string and a number, so the highlighter has several kinds
 * of token to colour.
 */
const code = `SELECT region, sum(amount) AS revenue -- of this month
FROM sales.orders WHERE status = 'paid' GROUP BY 1;`

/** Switches the page's theme; resting on a name shows it before it is chosen. */
export default function Themes() {
  // Entering a theme's button sets just the preview and leaving clears it with null; a click sets
  // the theme itself. The highlighted button follows `colorTheme`, so hovering doesn't move the
  // highlight, while the printed line reads the effective theme.
  const theme = useTheme()
  return (
    <TooltipProvider>
      <main className="flex flex-col gap-6 p-8">
        <div className="flex flex-wrap gap-2">
          {(['light', 'dark', 'system'] as const).map((mode) => (
            <Button
              key={mode}
              variant={theme.mode === mode ? 'default' : 'outline'}
              onClick={() => theme.setMode(mode)}
            >
              {mode}
            </Button>
          ))}
        </div>
        <div className="flex flex-wrap gap-2">
          {Object.entries(BUNDLED_THEMES).map(([id, { name }]) => (
            <Button
              key={id}
              size="sm"
              variant={theme.colorTheme === id ? 'default' : 'secondary'}
              onMouseEnter={() => theme.setPreviewColorTheme(id)}
              onMouseLeave={() => theme.setPreviewColorTheme(null)}
              onClick={() => theme.setColorTheme(id)}
            >
              {name}
            </Button>
          ))}
        </div>
        <div className="max-w-xl rounded-xl bg-background p-4 shadow-middle">
          <p className="mb-3 text-sm text-muted-foreground">
            {theme.effectiveColorTheme} ({theme.effectiveColorThemeSource}), {theme.highlighterTheme}
          </p>
          <CodeBlock code={code} language="sql" />
        </div>
      </main>
    </TooltipProvider>
  )
}
