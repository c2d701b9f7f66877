import type { Document, Element } from '@xmldom/xmldom'
import { elementsOf, paragraphsOf } from './drawn-text'
import { toMarkdownTable } from './markdown-table'
import { numberText } from './number-cells'
import { hasTwoSenses, sayNotation } from './number-notation'

interface Series {
  name: string
  categories: Map<string, string>
  values: Map<string, string>
}

/** Its titles and figures. */
export function chartToMarkdown(chart: Document | undefined): string {
  const [epoch] = elementsOf(chart, 'c:date1904')
  const date1904 = epoch && !/^(0|false)$/.test(epoch.getAttribute('val') ?? '')
  const all = elementsOf(chart, 'c:ser').map((one) => ({
    name: pointsOf(one, ['c:tx']).get('0') ?? '',
    categories: pointsOf(one, ['c:cat', 'c:xVal'], date1904),
    values: pointsOf(one, ['c:val', 'c:yVal'], date1904),
  }))
  const kinds = new Set(
    all.flatMap(({ categories }) => (categories.size ? [[...categories].join('\n')] : [])),
  )
  // The points of a scatter chart lie anywhere.
  const tables = (kinds.size > 1 ? all.map((one) => [one]) : [all]).map(writeSeries).filter(Boolean)
  if (tables.length === 0) return ''
  // They may say in what the figures are counted.
  const titles = elementsOf(chart, 'c:title').flatMap(paragraphsOf).filter(Boolean)
  const isUnclear = all.some(({ values }) => [...values.values()].some(hasTwoSenses))
  return [...titles, ...(isUnclear ? [sayNotation('this chart')] : []), ...tables].join('\n\n')
}

/** A row for each category, a column for each series. */
function writeSeries(all: Series[]): string {
  const categories = all.find((one) => one.categories.size > 0)?.categories
  const places = new Set([...(categories?.keys() ?? []), ...all.flatMap(({ values }) => [...values.keys()])])
  if (places.size === 0) return ''
  return toMarkdownTable([
    ['', ...all.map(({ name }) => name)],
    ...[...places].map((place) => [
      categories?.get(place) ?? '',
      ...all.map(({ values }) => values.get(place) ?? ''),
    ]),
  ])
}

/** By their places, some of which may be empty. Of categories in several levels, the finest come first. */
function pointsOf(series: Element, names: string[], date1904?: boolean): Map<string, string> {
  const list = names.flatMap((name) => elementsOf(series, name))[0]
  const look = elementsOf(list, 'c:formatCode')[0]?.textContent
  const points = elementsOf(elementsOf(list, 'c:lvl')[0] ?? list, 'c:pt')
  return new Map(
    points.map((point) => {
      const value = elementsOf(point, 'c:v')[0]?.textContent ?? ''
      // A day is the count of those before it.
      const z = point.getAttribute('formatCode') || look
      const isNumber = z && value.trim() !== '' && Number.isFinite(Number(value))
      const shown = isNumber ? numberText({ t: 'n', v: Number(value), z }, date1904) : value
      return [point.getAttribute('idx') ?? '', shown || value]
    }),
  )
}
