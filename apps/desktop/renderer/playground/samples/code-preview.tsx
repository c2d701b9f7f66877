/*
 * Shows four embedded code previews in a grid: part of a long source file, a written SQL file, a
 * file with an error and plain text. They share the open state and an empty close handler, and the
 * platform provider above them supplies the file actions.
 */
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { PlatformProvider } from '@lumet/ui/lib/platform-actions'
import { CodePreviewOverlay } from '@lumet/ui/overlays/CodePreviewOverlay'
import source from './controls.tsx?raw'

/**
 * Stands outside the component so that the provider gets the same object on each render.
 */
const actions = { onOpenFileExternal: () => {}, onRevealInFinder: () => {}, fileManagerName: 'Finder' }
const sql = `-- Revenue of each region
SELECT region, sum(amount) AS revenue
FROM sales.orders
WHERE ordered_at >= date_trunc('month', now())
GROUP BY 1 ORDER BY 2 DESC;
`

/**
 * The first preview shows the text of the neighbouring controls sample, imported through ?raw as a
 * string rather than as a module. Its content therefore changes with that sample, while startLine,
 * numLines and totalLines are fixed numbers.
 */
export default function CodePreviews() {
  // Spread first into each preview, so that a prop written after it could override one of these.
  const shared = { isOpen: true, embedded: true, onClose: () => {} }
  return (
    <PlatformProvider actions={actions}>
      <TooltipProvider>
        <main className="grid h-screen grid-cols-2 grid-rows-2 gap-3 bg-muted p-3 max-md:grid-cols-1 max-md:grid-rows-4">
          <CodePreviewOverlay
            {...shared}
            filePath="/home/ada/projects/dashboard/renderer/playground/samples/controls.tsx"
            content={source}
            startLine={95}
            numLines={31}
            totalLines={1200}
          />
          <CodePreviewOverlay {...shared} filePath="queries/revenue.sql" mode="write" content={sql} />
          <CodePreviewOverlay
            {...shared}
            filePath="./src/main/sessions.ts"
            content=""
            error={
              'Bash command `node -e …` is not in the read-only allowlist.\n\nMatched: `node -e` (7 chars)'
            }
          />
          <CodePreviewOverlay {...shared} filePath="notes.txt" content="Plain text, nothing to colour." />
        </main>
      </TooltipProvider>
    </PlatformProvider>
  )
}
