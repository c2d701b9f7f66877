/*
 * Shows one list of file changes in three embedded diff overlays: consolidated, a single change in
 * split layout, and the full list with the second change focused. The first change is derived from
 * the text of the controls sample, so its diff follows that module.
 */
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import type { FileChange } from '@lumet/ui/overlays/file-change'
import { MultiDiffPreviewOverlay } from '@lumet/ui/overlays/MultiDiffPreviewOverlay'
import source from './controls.tsx?raw'

/**
 * The first and third change share a path, which gives the consolidated view something to merge,
 * while their ids stay distinct. In the first, replace swaps just the first match and returns the
 * text unchanged if there is none, so a rewording in the controls sample silently drops that part
 * of the diff. The second starts from an empty original, so everything in it is added.
 */
const changes: FileChange[] = [
  {
    id: 'change-1',
    filePath: '/src/auth/index.ts',
    toolType: 'Edit',
    original: source,
    modified: source
      .replace("'secondary', 'outline'", "'secondary', 'plain'")
      .replace('<TooltipProvider>', '<TooltipProvider delayDuration={200}>\n      {/* New */}')
      .replace("import { Label } from '@lumet/ui/controls/Label'\n", ''),
  },
  {
    id: 'change-2',
    filePath: '/src/middleware/rate-limiter.ts',
    toolType: 'Write',
    original: '',
    modified: 'export class RateLimiter {\n  private readonly attempts = new Map<string, number[]>()\n}\n',
  },
  {
    id: 'change-3',
    filePath: '/src/auth/index.ts',
    toolType: 'Edit',
    original: "import { a } from './a'\nimport { b } from './b'",
    modified: "import { a } from './a'\nimport { b } from './b'\nimport { c } from './c'",
  },
]

export default function Diffs() {
  // The focused id in the last overlay must be one from the list above.
  const shared = { isOpen: true, embedded: true, onClose: () => {} }
  return (
    <TooltipProvider>
      <main className="grid h-screen grid-rows-3 gap-3 bg-muted p-3">
        <MultiDiffPreviewOverlay {...shared} changes={changes} consolidated />
        <MultiDiffPreviewOverlay
          {...shared}
          changes={changes.slice(0, 1)}
          diffViewerSettings={{ layout: 'split' }}
        />
        <MultiDiffPreviewOverlay {...shared} changes={changes} focusedChangeId="change-2" />
      </main>
    </TooltipProvider>
  )
}
