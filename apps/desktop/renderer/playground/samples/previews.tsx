/*
 * Puts six preview overlays side by side in a grid, embedded in the page instead of laid over it.
 * Text, JSON and Markdown are passed in directly, while the picture and the PDF go through async
 * loaders, as a file would. The PDF is put together by hand, so the sample needs no file for it.
 */
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { DocumentFormattedMarkdownOverlay } from '@lumet/ui/overlays/DocumentFormattedMarkdownOverlay'
import { GenericOverlay } from '@lumet/ui/overlays/GenericOverlay'
import { ImagePreviewOverlay } from '@lumet/ui/overlays/ImagePreviewOverlay'
import { JSONPreviewOverlay } from '@lumet/ui/overlays/JSONPreviewOverlay'
import { PDFPreviewOverlay } from '@lumet/ui/overlays/PDFPreviewOverlay'
import { TerminalPreviewOverlay } from '@lumet/ui/overlays/TerminalPreviewOverlay'
import symbol from '../../../../../resources/brands/orvan-code/icon.png'

/**
 * Mixes deep nesting, an empty array and, in `answer`, a string that itself contains JSON.
 */
const data = {
  user: {
    id: 'usr_1',
    name: 'Ada',
    permissions: ['read', 'write'],
    metadata: { login_count: 342, preferences: { theme: 'dark', notifications: { email: true } } },
  },
  answer: '{"rows": [[1, 2], [3, 4]]}',
  api_keys: [],
}

const plan = `# Rework the sign-in

Two steps, **in this order**:

1. Take out the old \`session.ts\`
2. Add the new one

| Step | Days |
| --- | --- |
| First | 2 |

\`\`\`typescript
const a = 1
\`\`\`
`

/**
 * The escape sequences are terminal colours: 32 turns the text green, 31 red, and 0 resets it.
 */
const tests = `> vitest run

\x1b[32m✓\x1b[0m src/auth/tokens.test.ts (5 tests) 12ms
\x1b[31m✗\x1b[0m src/auth/oauth.test.ts (3 tests) 9ms`

/** A page with one line of text. */
function makePdf(): Uint8Array {
  // Sets the font F1 at 24 points and starts the text at 40, 120, measured from the lower left
  // corner, which lies within the page of 300 by 200.
  const stream = 'BT /F1 24 Tf 40 120 Td (Hello from a PDF) Tj ET'
  // The place in the array gives an object its number, starting at 1, and references such as `4 0
  // R` rely on it. Insert new objects at the end or renumber the references. The length counts
  // characters, which equals bytes only while the text is ASCII.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>',
    `<</Length ${stream.length}>>stream\n${stream}\nendstream`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
  ].map((body, index) => `${index + 1} 0 obj${body}endobj\n`)
  // Size is one more than the highest object number, so a sixth object would make it 7.
  return new TextEncoder().encode(`%PDF-1.4\n${objects.join('')}trailer<</Root 1 0 R/Size 6>>\n%%EOF`)
}

const loadImage = async () => symbol
const loadPdf = async () => makePdf()

export default function Previews() {
  // Closing does nothing and `isOpen` is fixed, so the overlays stay in view whatever is clicked.
  const shared = { isOpen: true, embedded: true, onClose: () => {} }
  return (
    <TooltipProvider>
      <main className="grid h-screen grid-cols-[repeat(auto-fit,minmax(28rem,1fr))] gap-3 overflow-auto bg-muted p-3 [&>*]:h-[28rem]">
        <TerminalPreviewOverlay
          {...shared}
          command="npm test"
          output={tests}
          exitCode={1}
          description="Running the test suite"
        />
        <JSONPreviewOverlay {...shared} data={data} title="User Profile" />
        <DocumentFormattedMarkdownOverlay {...shared} content={plan} variant="plan" />
        <ImagePreviewOverlay {...shared} filePath="/pictures/symbol.png" loadDataUrl={loadImage} />
        <PDFPreviewOverlay {...shared} filePath="/papers/hello.pdf" loadPdfData={loadPdf} />
        <GenericOverlay {...shared} title="Health check" content={'{\n  "status": "ok"\n}'} />
      </main>
    </TooltipProvider>
  )
}
