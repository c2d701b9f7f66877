/*
 * Shows the viewers for documents: a table of contents, plain text, a picture, a PDF and the cards
 * of a tool step. The three overlays are first passed through embedded, and their content is made
 * here instead of being read from disk. The picture is bundled, the PDF is written by hand when it
 * is asked for, and the cards are extracted from an invented query.
 */
import { ActivityCardsOverlay } from '@lumet/ui/overlays/ActivityCardsOverlay'
import { extractOverlayCards } from '@lumet/ui/overlays/activity-data'
import { ImagePreviewOverlay } from '@lumet/ui/overlays/ImagePreviewOverlay'
import { PDFPreviewOverlay } from '@lumet/ui/overlays/PDFPreviewOverlay'
import { FileViewer } from '@/playground/parts/file-preview/FileViewer'
import { TableOfContents } from '@/playground/parts/file-preview/TableOfContents'
import symbol from '../../../../../../resources/brands/orvan-code/icon.png'
import { embedded } from '../../demos/overlays/previews'
import { log } from '../../mock-log'
import { entry } from '../entry'

/**
 * These wrapped components are made once, at module level, so their identity stays the same
 * between renders. Wrapping during a render could give React a new component type each time and
 * lose the overlay's state.
 */
const ImagePreview = embedded(ImagePreviewOverlay)
const PDFPreview = embedded(PDFPreviewOverlay)
const ActivityCards = embedded(ActivityCardsOverlay)

const REPORT = `# Revenue of March

## What was **counted**

\`\`\`sh
# no heading
\`\`\`

### Returned [orders](https://example.com)

## What comes next
`

/**
 * Builds the cards the way a real tool step would, through extractOverlayCards, instead of writing
 * them out. On 'error' the content is also given as the error, and on 'completed' the error stays
 * undefined.
 */
const query = (id: string, status: 'completed' | 'error', content: string) =>
  extractOverlayCards({
    id,
    type: 'tool',
    status,
    timestamp: 0,
    toolName: 'mcp__warehouse__query',
    toolInput: { sql: 'SELECT region, revenue FROM sales.orders', _intent: 'Compare the regions' },
    content,
    error: status === 'error' ? content : undefined,
  })
/**
 * Enough rows to show how the overlay copes with a long result. Regions repeat in threes and
 * revenue falls by 7 a row, so the first is North America with 1,250,000 and the last, at index
 * 4999, Europe with 1,215,007.
 */
const ROWS = Array.from({ length: 5000 }, (_, i) => ({
  region: ['North America', 'Europe', 'Asia Pacific'][i % 3],
  revenue: 1_250_000 - i * 7,
}))
/**
 * Made once when the module loads and used for both the variant and mockData, so the large result
 * is not serialised anew for each.
 */
const MANY_ROWS = { title: 'Query the warehouse', cards: query('1', 'completed', JSON.stringify(ROWS)) }

/** A page with one line of text, whose letters are named by a standard map, as in Chinese invoices. */
async function makePdf(): Promise<Uint8Array> {
  // Writes each letter as four hex digits, the two-byte codes that the font's encoding expects:
  // 'P' becomes 0050 and '电' 7535. Only the first UTF-16 unit is taken, so a character made of two
  // units, such as an emoji, would be cut in half.
  const codes = Array.from('电子发票 PDF', (letter) => letter.charCodeAt(0).toString(16).padStart(4, '0'))
  // Sets the text at 24 points, 40 from the left and 120 from the bottom of a page of 300 by 200.
  // The name F1 must match the one in the page's resources.
  const stream = `BT /F1 24 Tf 40 120 Td <${codes.join('')}> Tj ET`
  const system = '<</Registry(Adobe)/Ordering(GB1)/Supplement 4>>'
  // The position in this list gives the object its number, starting at 1, and the references
  // between the objects rely on that: '4 0 R' is the stream because it is fourth. Insert new
  // objects at the end or renumber the references. The length of the stream may be counted in
  // characters because its text is plain ASCII, one byte each.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>',
    `<</Length ${stream.length}>>stream\n${stream}\nendstream`,
    '<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[6 0 R]>>',
    `<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo${system}/FontDescriptor 7 0 R>>`,
    '<</Type/FontDescriptor/FontName/STSong-Light/Flags 6/Ascent 880/Descent -120/StemV 93>>',
  ].map((body, index) => `${index + 1} 0 obj${body}endobj\n`)
  // Size is one more than the highest object number, so it is 8 for seven objects and has to grow
  // with the list. Root points to the catalog, the first of them.
  return new TextEncoder().encode(`%PDF-1.4\n${objects.join('')}trailer<</Root 1 0 R/Size 8>>\n%%EOF`)
}

export const documentComponents = [
  entry({
    id: 'table-of-contents',
    name: 'TableOfContents',
    category: 'Documents',
    description: 'The headings of a document beside its editor',
    component: TableOfContents,
    props: [
      { name: 'content', control: { type: 'textarea', rows: 12 }, defaultValue: REPORT },
      { name: 'cursorLine', control: { type: 'number', min: 1 }, defaultValue: 4 },
    ],
    mockData: () => ({
      className: 'w-60',
      onHeadingClick: (line: number) => log('onHeadingClick', line),
    }),
  }),
  entry({
    id: 'file-viewer',
    name: 'FileViewer',
    category: 'Documents',
    description: 'The plain text of one file',
    component: FileViewer,
    layout: 'full',
    variants: [{ name: 'Nothing chosen', props: { path: null } }],
    // The variant passes null instead, to show the viewer before a file is chosen.
    mockData: () => ({ path: '/home/me/reports/revenue.md' }),
  }),
  entry({
    id: 'image-overlay',
    name: 'ImagePreviewOverlay',
    category: 'Documents',
    description: 'A picture to zoom into',
    component: ImagePreview,
    layout: 'top',
    // The picture comes from the import at the top whatever path is asked for, so the path need
    // not exist. The function is async because the overlay expects to wait for its data.
    mockData: () => ({ filePath: '/pictures/symbol.png', loadDataUrl: async () => symbol }),
  }),
  entry({
    id: 'pdf-overlay',
    name: 'PDFPreviewOverlay',
    category: 'Documents',
    description: 'The pages of a PDF',
    component: PDFPreview,
    layout: 'top',
    // Passes the function itself, not its result, so the PDF is built only when it is called and
    // each call gives a fresh array of bytes.
    mockData: () => ({ filePath: '/papers/hello.pdf', loadPdfData: makePdf }),
  }),
  entry({
    id: 'activity-cards-overlay',
    name: 'ActivityCardsOverlay',
    category: 'Documents',
    description: 'A step, input and result',
    component: ActivityCards,
    layout: 'top',
    variants: [
      { name: 'Many rows', props: MANY_ROWS },
      {
        name: 'Failed',
        props: {
          title: 'Query the warehouse',
          cards: query('2', 'error', 'relation "orders" does not exist'),
        },
      },
    ],
    // The same object as the 'Many rows' variant, so that variant looks like the starting view.
    // 'Failed' is the one that differs.
    mockData: () => MANY_ROWS,
  }),
]
