/*
 * Lists the bundled themes as buttons and shows the effect on a code sample. Hovering sets a
 * preview in the theme context, leaving clears it with null, and clicking makes the choice. The
 * line above the code prints the effective theme, its source and the highlighter theme.
 */
import { Button } from '@lumet/ui/controls/Button'
import { CodeBlock } from '@lumet/ui/markdown/CodeBlock'
import { BUNDLED_THEMES } from '@/contexts/theme/load-preset'
import { useTheme } from '@/contexts/theme/theme-context'
import { entry } from '../entry'

/** Resting on a name shows the theme before it is chosen. */
function ThemesDemo({ code }: { code: string }) {
  // The buttons compare against colorTheme, the chosen theme, not the effective one, so the
  // highlighted button marks the choice rather than whatever is being previewed.
  const theme = useTheme()
  return (
    <div className="flex w-full flex-col gap-6 p-6">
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
    </div>
  )
}

export const themeComponents = [
  entry({
    id: 'themes',
    name: 'Themes',
    category: 'Controls',
    description: 'All color themes, to look at before one is chosen',
    component: ThemesDemo,
    layout: 'top',
    props: [
      {
        name: 'code',
        control: { type: 'textarea' },
        defaultValue:
          "SELECT region, sum(amount) AS revenue -- of this month\nFROM sales.orders WHERE status = 'paid' GROUP BY 1;",
      },
    ],
  }),
]
