/*
 * Holds the sample specs for tables, spreadsheets, image previews and card stacks, each set keyed
 * by a readable name. Tables are written in short form, as column tuples and rows of bare cells,
 * and table expands them into keyed objects before they are turned into JSON text. Image specs
 * refer to pictures by path, whereas card stacks have the path replaced by the picture data from
 * mock-images.
 */
import type { ImageCard } from '@lumet/ui/markdown/blocks/ImageCardStack'
import { MOCK_IMAGE_DATA } from './mock-images'

/**
 * JSON.parse throws on this, as the key has no quotes.
 */
export const INVALID_JSON = '{ invalid json here'

type Cell = string | number | boolean
interface TableSpec {
  title?: string
  filename?: string
  sheetName?: string
  /** Each as "key: label, type". */
  columns: [key: string, label: string, type: string][]
  rows: Cell[][]
}

/**
 * Cells are matched to columns by position: the column ['qty', 'Quantity', 'number'] with the row
 * [100] gives the column { key: 'qty', label: 'Quantity', type: 'number' } and the row { qty: 100
 * }. A row must therefore follow the column order. A cell too few becomes undefined, which JSON
 * leaves out, and one too many is dropped.
 */
const table = ({ columns, rows, ...rest }: TableSpec) => ({
  ...rest,
  columns: columns.map(([key, label, type]) => ({ key, label, type })),
  rows: rows.map((cells) => Object.fromEntries(columns.map(([key], i) => [key, cells[i]]))),
})
/**
 * Indents by two spaces, while the samples that call JSON.stringify directly stay on one line.
 */
const print = (spec: unknown) => JSON.stringify(spec, null, 2)

/**
 * The cast keeps each column a tuple of three; without it the type would widen to string[][],
 * which table does not accept.
 */
const SALES = {
  title: 'Sales by Region',
  columns: [
    ['region', 'Region', 'text'],
    ['revenue', 'Revenue', 'currency'],
    ['growth', 'Growth', 'percent'],
  ] as TableSpec['columns'],
}
/**
 * Both sales samples add their own columns after the shared three, so their extra cells come last
 * in each row: 8420 units and then 'Active' in the first, only 'Active' in the second.
 */
export const DATATABLES = {
  default: print(
    table({
      ...SALES,
      columns: [...SALES.columns, ['units', 'Units Sold', 'number'], ['status', 'Status', 'badge']],
      rows: [
        ['North America', 1250000, 0.124, 8420, 'Active'],
        ['Europe', 980000, 0.087, 6230, 'Active'],
        ['Asia Pacific', 1580000, 0.215, 12100, 'Active'],
        ['Latin America', 420000, -0.032, 2800, 'Revoked'],
        ['Middle East', 310000, 0.156, 1900, 'Active'],
      ],
    }),
  ),
  'Sales Data': JSON.stringify(
    table({
      ...SALES,
      columns: [...SALES.columns, ['status', 'Status', 'badge']],
      rows: [
        ['North America', 1250000, 0.124, 'Active'],
        ['Europe', 980000, 0.087, 'Active'],
        ['Asia Pacific', 1580000, 0.215, 'Active'],
        ['Latin America', 420000, -0.032, 'Revoked'],
      ],
    }),
  ),
  'Boolean & Badge Types': JSON.stringify(
    table({
      title: 'API Keys',
      columns: [
        ['name', 'Name', 'text'],
        ['active', 'Active', 'boolean'],
        ['status', 'Status', 'badge'],
      ],
      rows: [
        ['Production', true, 'Passing'],
        ['Staging', true, 'Passing'],
        ['Legacy', false, 'Failed'],
      ],
    }),
  ),
}

const REVENUE = {
  filename: 'Q1_Revenue.xlsx',
  sheetName: 'Summary',
  columns: [
    ['region', 'Region', 'text'],
    ['q1', 'Q1', 'currency'],
    ['q2', 'Q2', 'currency'],
    ['change', 'Change', 'percent'],
  ] as TableSpec['columns'],
}
/**
 * The change is a fraction of the first quarter: for North (620000 - 500000) / 500000 = 0.24.
 */
const REVENUE_ROWS = [
  ['North', 500000, 620000, 0.24],
  ['South', 340000, 310000, -0.088],
  ['East', 780000, 850000, 0.09],
]
/**
 * The formula column holds the finished number rather than an expression: 500000 + 620000 =
 * 1120000 for North. The default sample appends it to the shared rows, so a change to their
 * quarters needs a new total here too.
 */
export const SPREADSHEETS = {
  default: print(
    table({
      ...REVENUE,
      columns: [...REVENUE.columns, ['total', 'Total', 'formula']],
      rows: [
        [...REVENUE_ROWS[0]!, 1120000],
        [...REVENUE_ROWS[1]!, 650000],
        [...REVENUE_ROWS[2]!, 1630000],
        ['West', 420000, 480000, 0.143, 900000],
      ],
    }),
  ),
  'Revenue Sheet': JSON.stringify(table({ ...REVENUE, rows: REVENUE_ROWS })),
  'Simple Sheet (No Filename)': JSON.stringify(
    table({
      columns: [
        ['item', 'Item', 'text'],
        ['qty', 'Quantity', 'number'],
        ['price', 'Price', 'currency'],
      ],
      rows: [
        ['Widget A', 100, 29],
        ['Widget B', 250, 15],
        ['Widget C', 50, 89],
      ],
    }),
  ),
}

const path = (number: number) => `/mock/images/gallery-${number}.png`
/**
 * The ratio is width over height, as in 3 / 4 for picture 2, which is drawn 900 wide and 1200
 * high.
 */
const image = (number: number, label: string, ratio: number): ImageCard => ({
  src: path(number),
  label,
  ratio,
})
const VIEWS = [image(1, 'Lake', 4 / 3), image(2, 'Forest', 3 / 4), image(3, 'Sunset', 16 / 9)]

/**
 * The paths from 1 to 4 are keys of MOCK_IMAGE_DATA. The one ending in does-not-exist.png is not,
 * so reading it through the actions in mock-images throws, which is the point of that sample.
 */
export const IMAGE_PREVIEWS = {
  default: print({ title: 'Image Gallery', items: VIEWS }),
  'Single Image': print({ title: 'Single Image', src: path(1) }),
  'Gallery Stack': print({ title: 'Gallery Stack', items: [...VIEWS, image(4, 'City', 4 / 3)] }),
  'Unknown Path Error': print({
    title: 'Missing Image',
    items: [
      { src: path(1), label: 'Found' },
      { src: '/mock/images/does-not-exist.png', label: 'Missing' },
    ],
  }),
}

/** With the pictures themselves, since nobody reads them from a disk. */
const cards = (images: ImageCard[]) =>
  print(images.map((card) => ({ ...card, src: MOCK_IMAGE_DATA[card.src] })))
/**
 * The items are JSON text, the form that ImageCardStackPlayground parses. Picture numbers have to
 * stay within 1 to 5: for any other the lookup gives undefined, and JSON would drop src from the
 * card.
 */
export const CARD_STACKS = {
  'Mixed Ratios': { items: cards(VIEWS), maxRotate: 5 },
  'Large Gallery': {
    items: cards([
      image(1, 'Shot 1', 4 / 3),
      image(2, 'Shot 2', 4 / 3),
      image(3, 'Shot 3', 16 / 9),
      image(4, 'Shot 4', 3 / 4),
      image(5, 'Shot 5', 4 / 3),
    ]),
    maxRotate: 7,
  },
  'Subtle Rotation': {
    items: cards([image(1, 'One', 4 / 3), image(2, 'Two', 4 / 3), image(3, 'Three', 4 / 3)]),
    maxRotate: 2,
  },
}
