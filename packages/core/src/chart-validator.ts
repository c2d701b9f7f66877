export const MAX_CHART_CODE_LENGTH = 500_000

/** The parts of a chart option that only draw. */
const SAFE_TOP_LEVEL_OPTION_KEYS = new Set([
  'angleAxis',
  'backgroundColor',
  'color',
  'dataset',
  'dataZoom',
  'grid',
  'legend',
  'polar',
  'radar',
  'radiusAxis',
  'series',
  'textStyle',
  'title',
  'tooltip',
  'xAxis',
  'yAxis',
])

/** Keys that load, link to or run something, at whatever depth. */
const UNSAFE_OPTION_KEYS = new Set([
  'appendTo',
  'backgroundImage',
  'brush',
  'calendar',
  'cursor',
  'extraCssText',
  'geo',
  'graphic',
  'href',
  'image',
  'link',
  'map',
  'media',
  'renderItem',
  'src',
  'target',
  'timeline',
  'toolbox',
  'url',
])

const UNSAFE_DIMENSION_NAMES = new Set(['__proto__', 'constructor', 'prototype'])

const UNSAFE_URI_WITH_AUTHORITY_PATTERN = /^[a-z][a-z0-9+.-]*:\/\//i
const UNSAFE_HTML_TAG_PATTERN =
  /<\/?(?:a|applet|base|button|embed|form|iframe|img|input|link|meta|object|script|style|svg)[\s/>]/i

const UNSAFE_URI_PREFIXES = ['//', 'blob:', 'data:', 'image://', 'javascript:', 'vbscript:']

type Json = string | number | boolean | null | Json[] | JsonRecord
interface JsonRecord {
  [key: string]: Json
}

export type ChartCheck = { ok: true; option: JsonRecord } | { ok: false; error: string }

/** Whether the text of a chart block can be drawn; the option given back loads nothing and injects no markup. */
export function validateChartCode(code: string): ChartCheck {
  if (!code.trim()) return { ok: false, error: 'Empty chart code' }
  if (code.length > MAX_CHART_CODE_LENGTH) {
    return { ok: false, error: `Chart code exceeds ${MAX_CHART_CODE_LENGTH} characters` }
  }
  try {
    return { ok: true, option: cloneAndSanitizeOption(JSON.parse(code)) }
  } catch (error) {
    return { ok: false, error: (error instanceof Error && error.message) || 'Failed to parse chart option' }
  }
}

/** Raises when nothing is left to draw. */
function cloneAndSanitizeOption(option: unknown): JsonRecord {
  const sanitized = isRecord(option) ? sanitizeOptionForChart(option) : {}
  const { series, dataset } = sanitized
  const hasSeries = Array.isArray(series) ? series.some(isRecord) : isRecord(series)
  if (!hasSeries && dataset === undefined) {
    throw new Error('Chart has no series or dataset after sanitization.')
  }
  return sanitized
}

function sanitizeOptionForChart(option: JsonRecord): JsonRecord {
  return mapRecord(option, (key, value) => {
    if (!SAFE_TOP_LEVEL_OPTION_KEYS.has(key)) return undefined
    return key === 'dataset' ? sanitizeDatasetValue(value) : sanitizeOptionValue(value, [key])
  })
}

function sanitizeOptionValue(value: Json, keyPath: string[]): Json | undefined {
  if (Array.isArray(value)) return value.map((item) => sanitizeOptionValue(item, keyPath) ?? null)
  if (typeof value === 'string') {
    const text = KEYS_OF_NAMES.has(keyPath.at(-1)!) ? withoutScheme(value) : value
    return isUnsafeOptionString(text) || isUnsafeStyle(text, keyPath) ? undefined : text
  }
  if (!isRecord(value)) return value
  return mapRecord(value, (key, inner) => {
    if (UNSAFE_OPTION_KEYS.has(key) && !isEndOfFlow(key, keyPath)) return undefined
    // A tooltip's formatter is written into the page as markup.
    if (key === 'formatter' && (keyPath.includes('tooltip') || isProgram(inner))) return undefined
    return sanitizeOptionValue(inner, [...keyPath, key])
  })
}

/** As a text it would be drawn in place of every number. */
const isProgram = (value: Json) =>
  typeof value === 'string' && /^\s*(function\s*\w*\s*\(|(\w+|\([^()]*\))\s*=>)/.test(value)

/** Where the names stand of what is drawn, which may be the pages of a site. */
const KEYS_OF_NAMES = new Set(['data', 'name', 'source', 'target', 'value'])

/** As a text it loads nothing, and still says which page it is. */
const withoutScheme = (text: string) => text.replace(/^\s*https?:\/\//i, '')

/** Flows name the two items between which they are drawn; they lead nowhere. */
const isEndOfFlow = (key: string, keyPath: string[]) =>
  key === 'target' && (keyPath.at(-1) === 'links' || keyPath.at(-1) === 'edges')

function sanitizeDatasetValue(value: Json): Json | undefined {
  if (!Array.isArray(value)) return sanitizeDataset(value)
  const datasets = value.map(sanitizeDataset).filter((dataset) => dataset !== undefined)
  return datasets.length ? datasets : undefined
}

function sanitizeDataset(value: Json): JsonRecord | undefined {
  if (!isRecord(value)) return undefined
  const { dimensions, source } = value
  return {
    ...(Array.isArray(dimensions) && {
      dimensions: dimensions.map(sanitizeDimension).filter((d) => d !== ''),
    }),
    ...(Array.isArray(source) && { source: source.map(sanitizeRow).filter((row) => row !== undefined) }),
  }
}

/** An empty record in place of what goes, so that the other dimensions keep their columns. */
function sanitizeDimension(dimension: Json): Json {
  if (typeof dimension === 'string') return isUnsafeDimensionName(dimension) ? {} : dimension
  if (!isRecord(dimension) || typeof dimension.name !== 'string') return {}
  return isUnsafeDimensionName(dimension.name) ? {} : { name: dimension.name }
}

function sanitizeRow(row: Json): Json | undefined {
  if (Array.isArray(row)) return row.map(sanitizeCell)
  return isRecord(row) ? mapRecord(row, (_key, cell) => sanitizeCell(cell)) : undefined
}

function sanitizeCell(cell: Json): Json {
  if (typeof cell === 'string') {
    const text = withoutScheme(cell)
    return isUnsafeUri(text) ? '' : text
  }
  return typeof cell === 'object' && cell !== null ? '' : cell
}

function isUnsafeUri(text: string): boolean {
  const uri = text.trim().toLowerCase()
  return (
    UNSAFE_URI_WITH_AUTHORITY_PATTERN.test(uri) ||
    UNSAFE_URI_PREFIXES.some((prefix) => uri.startsWith(prefix))
  )
}

function isUnsafeOptionString(text: string): boolean {
  return isUnsafeUri(text) || UNSAFE_HTML_TAG_PATTERN.test(text)
}

/** Colours and fonts are pasted into the style of a tooltip, and so is whatever a tooltip says of its look. */
function isUnsafeStyle(text: string, keyPath: string[]): boolean {
  const isStyle = keyPath.includes('tooltip') || /color$|^font/i.test(keyPath.at(-1)!)
  return isStyle && /[;\\]|\b(url|image-set)\s*\(/i.test(text)
}

function isUnsafeDimensionName(name: string): boolean {
  return UNSAFE_DIMENSION_NAMES.has(name) || isUnsafeOptionString(name)
}

/** Leaves out the keys for which `map` gives nothing. */
function mapRecord(record: JsonRecord, map: (key: string, value: Json) => Json | undefined): JsonRecord {
  const mapped: JsonRecord = {}
  for (const [key, value] of Object.entries(record)) {
    if (key === '__proto__') continue
    const result = map(key, value)
    if (result !== undefined) mapped[key] = result
  }
  return mapped
}

function isRecord(value: unknown): value is JsonRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The contents of the fenced blocks marked "chart". */
export function extractChartCodeBlocks(markdown: string): string[] {
  return [...markdown.matchAll(/```chart[^\n]*\n([\s\S]*?)```/g)].map(([, code]) => code!.replace(/\n$/, ''))
}
