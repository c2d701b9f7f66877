import { isRecord } from '@lumet/core/is-record'
import { init, type EChartsOption } from 'echarts'
import { readPageColors } from '../../lib/page-colors'
import { MAX_NAMES, nameAxes, namesAlong } from './axis-names'
import { writeAxis, writeLabels, writeNumber, writeValues } from './chart-numbers'
import { alignStacks, fillAreas } from './chart-stacks'
import { alongTime, nameDays, nameTimes } from './chart-times'
import { nameYears } from './chart-years'
import { scaleHeat } from './heat-scale'
import { showLonePoints } from './lone-points'
import { getSeriesColors } from './series-colors'
import { drawTable, nameSlices } from './table-series'

type Part = Record<string, unknown>

/** Draws until the returned function is called, in the page's look and as large as its element. */
export function drawChart(element: HTMLElement, given: Part, isDark: boolean): () => void {
  const option = nameAxes(nameTimes(drawTable(nameSlices(withSingleAxes(given)))))
  const chart = init(element, isDark ? 'dark' : undefined)
  const language = element.closest<HTMLElement>('[lang]')?.lang || 'en'
  const draw = () =>
    chart.setOption(inPageLook(option, isDark, element.clientWidth, language) as EChartsOption)
  try {
    draw()
  } catch (error) {
    chart.dispose()
    throw error
  }
  let drawnWidth = element.clientWidth
  const observer = new ResizeObserver(() => {
    chart.resize()
    if (element.clientWidth === drawnWidth) return
    drawnWidth = element.clientWidth
    draw()
  })
  observer.observe(element)
  return () => {
    observer.disconnect()
    chart.dispose()
  }
}

/** Most charts have one axis a side, which may still be written as a list. */
const onlyOne = (axis: unknown): unknown => (Array.isArray(axis) && axis.length === 1 ? axis[0] : axis)

const withSingleAxes = (option: Part): Part => ({
  ...option,
  xAxis: onlyOne(option.xAxis),
  yAxis: onlyOne(option.yAxis),
})

function inPageLook(option: Part, isDark: boolean, width: number, language: string): Part {
  const { text, mutedText, border, background, muted } = readPageColors()
  const font = getComputedStyle(document.body).fontFamily
  const axis = {
    axisLine: { lineStyle: { color: border } },
    axisLabel: { color: mutedText, hideOverlap: true },
    nameTextStyle: { color: mutedText },
    splitLine: { lineStyle: { color: border, opacity: 0.5 } },
  }
  const hasAxes = option.xAxis !== undefined || option.yAxis !== undefined
  const { legend, beside } = placeLegend(option.legend, width)
  const series = alongTime(option)
  const heat = scaleHeat(option, [muted, getSeriesColors(isDark)[0]!], language)
  const top = (legend === undefined && !heat ? PLAIN_TOP : 40) + heightAbove(option)
  const widthBeside = Math.min(widthOfLabels(option, language), width * 0.4)
  const right = (beside.right ?? PLAIN_RIGHT) + widthBeside
  const room = { ...(top > PLAIN_TOP && { top }), ...(widthBeside > 0 && { right }) }
  return {
    color: getSeriesColors(isDark),
    animationDuration: 300,
    ...option,
    series: makeRoomForNames(
      writeLabels(
        fillAreas(alignStacks({ ...option, series: showLonePoints(series) }, language), language),
        language,
        isLying(option) ? 'x' : 'y',
      ),
      beside,
      width,
    ),
    backgroundColor: 'transparent',
    textStyle: { fontFamily: font, color: text, ...(option.textStyle as Part) },
    ...(legend !== undefined && {
      legend: under(legend, { type: 'scroll', top: 4, textStyle: { color: mutedText } }),
    }),
    ...(heat && {
      visualMap: {
        ...heat,
        orient: 'horizontal',
        top: 0,
        right: 8,
        itemWidth: 12,
        textStyle: { color: mutedText },
      },
    }),
    tooltip: under(option.tooltip ?? { trigger: hasAxes ? 'axis' : 'item' }, {
      confine: true,
      ...writeValues(option, language),
      backgroundColor: background,
      borderColor: border,
      textStyle: { color: text, fontSize: 12 },
    }),
    ...(hasAxes && {
      grid: containNames(
        // The option may leave no room for what is put above or beside the drawing here.
        under(isRecord(option.grid) ? { ...option.grid, ...room } : (option.grid ?? {}), {
          left: beside.left ?? 12,
          right,
          top,
          bottom: hasSlider(option) ? 56 : 12,
        }),
      ),
      xAxis: withAllNames(
        under(nameDays(writeAxis(nameYears(option), language), series), axis),
        option,
        width - widthBeside - widthOfSides(option, beside),
      ),
      yAxis: withAllNames(under(writeAxis(option.yAxis ?? {}, language), axis), option),
    }),
  }
}

const PLAIN_TOP = 12
const PLAIN_RIGHT = 20

/** Together with the names of the axes, which would else be cut off. */
function containNames(grid: unknown): unknown {
  if (Array.isArray(grid)) return grid.map(containNames)
  if (!isRecord(grid)) return grid
  return { ...grid, containLabel: false, outerBoundsMode: 'same', outerBoundsContain: 'all' }
}

/** In less, the names on both sides of a list would be broken within their words. */
const ROOMY_WIDTH = 480

interface Beside {
  left?: number
  right?: number
  top?: number
}

/** The list takes a part of the room beside or above the drawing, so that neither lies over the other. */
function placeLegend(legend: unknown, width: number): { legend: unknown; beside: Beside } {
  if (!isRecord(legend)) return { legend, beside: {} }
  // Where the option puts it, it would have left room for a title, which stands in the frame.
  if (legend.orient !== 'vertical' || width < ROOMY_WIDTH)
    return { legend: { ...legend, orient: 'horizontal', top: 4, bottom: 'auto' }, beside: { top: 32 } }
  const room = Math.round(width * 0.3)
  const isLeft = legend.left !== undefined && legend.left !== 'right'
  const placed = under(legend, {
    ...(!isLeft && { right: 4 }),
    textStyle: { width: room - 48, overflow: 'break' },
  })
  return { legend: placed, beside: isLeft ? { left: room } : { right: room } }
}

/** What names, long numbers and further axes take at the sides, about. */
function widthOfSides({ xAxis, yAxis, series }: Part, { left = 0, right = 0 }: Beside): number {
  const nameWidths = (axis: unknown) =>
    [axis].flat().map((each) => (isRecord(each) ? textWidth(each.name) : 0))
  const [columns, rows] = [nameWidths(xAxis), nameWidths(yAxis)]
  const heights = [series].flat().flatMap((each) => {
    const points: unknown[] = isRecord(each) && Array.isArray(each.data) ? each.data : []
    return points.map(heightOf)
  })
  const digits = Math.log10(heights.reduce((most, height) => Math.max(most, height), 1))
  const beyond = Math.max(0, (digits + 3) * DIGIT_WIDTH - SIDE_WIDTH)
  return left + right + beyond + Math.max(...columns) + Math.max(...rows) / 2 + (rows.length - 1) * SIDE_WIDTH
}

function heightOf(point: unknown): number {
  const value = isRecord(point) ? point.value : point
  return Math.abs(Number([value].flat().at(-1))) || 0
}

const textWidth = (text: unknown) =>
  typeof text === 'string' ? text.length * 7 + (text.match(/[^\x00-\x7F]/g)?.length ?? 0) * 5 : 0

/** What the numbers at the side take of the width. */
const SIDE_WIDTH = 80
/** Together with the commas between them; the space beside the numbers takes that of three. */
const DIGIT_WIDTH = 10
const LEAST_NAME_WIDTH = 36
const LETTER_WIDTH = 7
const WRAPPED = { overflow: 'break', lineHeight: 15 }
const SLANTED = { rotate: 35, width: 130, overflow: 'truncate' }

/**
 * Left to itself, the chart leaves out every second name long before they meet. Where they stand side by side, long ones
 * take several lines, or lie aslant. Of numbers and dates, one knows those between.
 */
function withAllNames(axis: unknown, option: Part, width?: number): unknown {
  if (Array.isArray(axis)) return axis.map((each) => withAllNames(each, option, width))
  const names = isRecord(axis) ? namesAlong(axis, option) : []
  if (!isRecord(axis) || names.length === 0 || names.length > MAX_NAMES) return axis
  const room = width === undefined ? 0 : (width - SIDE_WIDTH) / names.length - 8
  const fits = room >= Math.max(LEAST_NAME_WIDTH, longestWord(names) * LETTER_WIDTH)
  const isLong = names.some((name) => textWidth(name) > room)
  const areWords = names.some((name) => /\p{L}/u.test(String(name)))
  const long = fits ? { width: room, ...WRAPPED } : width !== undefined && areWords ? SLANTED : {}
  return {
    ...axis,
    axisLabel: under(axis.axisLabel ?? {}, { interval: 0, hideOverlap: true, ...(isLong && long) }),
  }
}

/** In letters. A month such as 2026-01 is one word, and Chinese can break anywhere. */
function longestWord(names: readonly unknown[]): number {
  const words = names.flatMap((name) => (typeof name === 'string' ? (name.match(/[\x21-\x7e]+/g) ?? []) : []))
  return Math.max(0, ...words.map(({ length }) => length))
}

/** Short lines leave room for the names, which are otherwise broken within a word where two chats share the window. */
const PIE_NAMES = { label: { ...WRAPPED, bleedMargin: 2 }, labelLine: { length: 8, length2: 8 } }

/** Else names lie over what they name, unless the option says where or in which colour they stand on it. */
const areNamesBeside = ({ layout, label }: Part) =>
  layout !== 'none' && layout !== 'radial' && !(isRecord(label) && (label.position || label.color))

const READABLE = { labelLayout: { hideOverlap: true } }

/** Else few things lie in one heap, and many beyond the edge. */
function spreadGraph(series: Part): Part {
  const count = Math.max(5, [series.data ?? series.nodes].flat().length)
  const force = { repulsion: 2000 / count, edgeLength: 100 * Math.sqrt(5 / count) }
  return under(series, {
    ...READABLE,
    force,
    ...(areNamesBeside(series) && { label: { position: 'right' } }),
  })
}

/** Where a tree grows to; at the sides, its names need room beyond it. */
const TREE_ENDS: Record<string, string> = { RL: 'left', TB: 'bottom', vertical: 'bottom', BT: 'top' }

function nameTree(series: Part, width: number): Part {
  if (!areNamesBeside(series)) return under(series, READABLE)
  const end = TREE_ENDS[String(series.orient)] ?? 'right'
  const room = ['left', 'right'].includes(end) && { [end]: Math.max(120, width / 4) }
  return under(series, {
    ...READABLE,
    ...room,
    label: { position: 'top' },
    leaves: { label: { position: end } },
  })
}

/** Else the number of a gauge lies over those of its scale. */
const GAUGE_NAMES = {
  radius: '90%',
  title: { fontSize: 13, offsetCenter: [0, '45%'] },
  detail: { fontSize: 20, offsetCenter: [0, '75%'] },
}

const hasNumbersBeside = ({ type, label }: Part) =>
  isRecord(label) &&
  (type === 'line' || ['top', 'right', 'bottom', 'left'].includes(label.position as string))

/** Else a line may hide the sign of a number. */
const overLine = (): Part => ({ textBorderColor: readPageColors().background, textBorderWidth: 3 })

/** It lies over bars, too. */
const labelOnLine = (): Part => ({ ...overLine(), position: 'insideEndTop', color: readPageColors().text })

/** Where there is little room beside a pie, its numbers would be cut off, and 60 % read as 0. */
function shrinkPie(radius: unknown, width: number): Part {
  const share = width / ROOMY_WIDTH
  if (radius === undefined || share >= 1) return {}
  const shrink = (each: unknown) =>
    typeof each === 'number' ? each * share : `${parseFloat(String(each)) * share}%`
  return { radius: Array.isArray(radius) ? radius.map(shrink) : shrink(radius) }
}

function makeRoomForNames(series: unknown, beside: Beside, width: number): unknown {
  if (Array.isArray(series)) return series.map((each) => makeRoomForNames(each, beside, width))
  if (!isRecord(series)) return series
  if (series.type === 'pie')
    return { ...under(series, { ...PIE_NAMES, ...beside }), ...shrinkPie(series.radius, width) }
  if (series.type === 'graph') return spreadGraph(series)
  if (series.type === 'tree') return nameTree(series, width)
  if (series.type === 'gauge') return under(series, GAUGE_NAMES)
  if (series.type === 'funnel') return under(series, { left: 12, right: width * 0.3, ...beside })
  // Beside its line, the number of an average would be cut off, and read as another.
  return under(series, {
    labelLayout: { hideOverlap: true },
    // Where two lines or bars are close, the numbers of one may be left out, and the others stand beside both.
    ...(hasNumbersBeside(series) && { label: { ...overLine(), color: 'inherit' } }),
    ...(series.markLine !== undefined && { markLine: { label: labelOnLine() } }),
  })
}

/** What stands above the highest point would else be cut off: a pin, or its number. */
function heightAbove({ series }: Part): number {
  const all = [series].flat().filter(isRecord)
  if (all.some(({ markPoint }) => markPoint !== undefined)) return 40
  return all.some(({ type, label }) => type === 'line' && isRecord(label) && label.show) ? 12 : 0
}

const hasNames = (axis: unknown) => isRecord(axis) && (axis.type === 'category' || axis.type === 'time')

const isLying = ({ xAxis, yAxis }: Part) => hasNames(yAxis) && !hasNames(xAxis)

/** What stands beside the last point or the longest bar would else be cut off, and 1,000,000 read as 1,0. */
function widthOfLabels({ series, dataset }: Part, language: string): number {
  const tables = [dataset].flat().map((table) => (isRecord(table) ? table.source : undefined))
  const cells = tables
    .flat()
    .flatMap((row) => (row instanceof Object ? (Object.values(row) as unknown[]) : []))
  const widths = [series].flat().flatMap((each) => {
    if (!isRecord(each) || !isRecord(each.label) || !each.label.show) return []
    const points: unknown[] = Array.isArray(each.data) ? each.data : cells
    const { position, formatter } = each.label
    const form = typeof formatter === 'string' ? formatter : '{c}'
    const texts = points.flatMap((point) => {
      const { name, value } = isRecord(point) ? point : { value: point }
      const numbers = [value].flat().filter((part) => Number.isFinite(Number(part)))
      return numbers.map((number) =>
        form.replace('{b}', String(name)).replace('{c}', writeNumber(number, language)),
      )
    })
    // All others stand in the middle above their points.
    return texts.map((text) => (position === 'right' ? textWidth(text) : textWidth(text) / 2 - PLAIN_RIGHT))
  })
  return widths.reduce((most, width) => Math.max(most, width), 0)
}

/** A slider to choose a part of a long chart lies below it. */
const hasSlider = ({ dataZoom }: Part) =>
  [dataZoom].flat().some((each) => isRecord(each) && each.type === 'slider' && each.orient !== 'vertical')

/** What the option says holds over the look below it, at every depth; an option may have several of a part. */
function under(part: Part, look: Part): Part
function under(part: unknown, look: Part): unknown
function under(part: unknown, look: Part): unknown {
  if (Array.isArray(part)) return part.map((each) => under(each, look))
  if (!isRecord(part)) return part
  const own = Object.entries(part).map(([name, value]) => {
    const below = look[name]
    return [name, isRecord(below) ? under(value, below) : value] as const
  })
  return { ...look, ...Object.fromEntries(own) }
}
