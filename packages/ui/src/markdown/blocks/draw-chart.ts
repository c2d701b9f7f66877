/*
 * Prepares an option once, then draws it in the page's colours and font, and again whenever the
 * element's width changes. drawChart passes the option through the helpers for axes, times,
 * tables, names and limits; inPageLook then adds what depends on the theme, the language and the
 * current width. It gets the prepared option each time, not the result of the last draw. The
 * caller must call the returned function to end the chart and its observer.
 */
import { isRecord } from '@lumet/core/is-record'
import { init, type EChartsInitOpts, type EChartsOption } from 'echarts'
import { readPageColors } from '../../lib/page-colors'
import { languageOf } from '../../lib/shown-language'
import { withAllNames } from './all-names'
import { nameAxes } from './axis-names'
import { nameDays, timeNames } from './chart-days'
import { findLegend, placeLegend } from './chart-legend'
import { writeAxis, writeLabels, writeValues } from './chart-numbers'
import { under, type Part } from './chart-parts'
import { heightAbove, PLAIN_RIGHT, widthOfLabels, widthOfSides } from './chart-room'
import { alignStacks, fillAreas } from './chart-stacks'
import { alongTime, nameTimes } from './chart-times'
import { nameYears } from './chart-years'
import { nameCells } from './heat-cells'
import { scaleHeat } from './heat-scale'
import { showLonePoints } from './lone-points'
import { showLimits } from './marked-limits'
import { getSeriesColors } from './series-colors'
import { makeRoomForNames } from './series-names'
import { drawTable, nameSlices } from './table-series'

/** Draws until the returned function is called, in the page's look and as large as its element. */
export function drawChart(element: HTMLElement, given: Part, isDark: boolean): () => void {
  // These run from the inside out. The lists of one axis are opened first, so that the others meet
  // the axis itself. nameSlices goes before drawTable, which may move the rows into the series and
  // drop the dataset that nameSlices reads.
  const withAxes = nameAxes(alongTime(nameTimes(drawTable(nameSlices(withSingleAxes(given))))))
  const option = nameCells(showLimits(withAxes))
  const language = languageOf(element)
  // The chart fills up what else a language has.
  const locale = { time: timeNames(language) } as NonNullable<EChartsInitOpts['locale']>
  const chart = init(element, isDark ? 'dark' : undefined, { locale })
  const draw = () =>
    chart.setOption(inPageLook(option, isDark, element.clientWidth, language) as EChartsOption)
  // When the first draw fails, the caller never gets the function that ends the chart, so it is
  // disposed of here before the error goes on.
  try {
    draw()
  } catch (error) {
    chart.dispose()
    throw error
  }
  // The observer also reports once when it starts, and when only the height changes. Resizing is
  // enough then, since inPageLook takes nothing but the width from the element's size.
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
  // withSingleAxes writes both keys even for a pie, so the values are tested and not whether the
  // keys exist.
  const hasAxes = option.xAxis !== undefined || option.yAxis !== undefined
  const { legend, beside } = placeLegend(findLegend(option), width)
  const heat = scaleHeat(option, [muted, getSeriesColors(isDark)[0]!], language)
  // A legend or a heat scale takes a strip of 40 pixels in place of the plain 12, and what
  // heightAbove asks for is added to either.
  const top = (legend === undefined && !heat ? PLAIN_TOP : 40) + heightAbove(option)
  // Labels beside the drawing get at most two fifths of the width: 200 of 500 pixels.
  const widthBeside = Math.min(widthOfLabels(option, language), width * 0.4)
  const right = (beside.right ?? PLAIN_RIGHT) + widthBeside
  // These replace what the option's own grid says, so they are set only where something needs the
  // room: with a top of 12, the option keeps its own.
  const room = { ...(top > PLAIN_TOP && { top }), ...(widthBeside > 0 && { right }) }
  // The order of the keys decides which wins: the colours and the animation's duration give way to
  // the option, while the series and the background replace what it says.
  return {
    color: getSeriesColors(isDark),
    animationDuration: 300,
    ...option,
    series: makeRoomForNames(
      writeLabels(
        fillAreas(alignStacks({ ...option, series: showLonePoints(option.series) }, language), language),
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
        under(nameDays(writeAxis(nameYears(option), language), option, language), axis),
        option,
        width - widthBeside - widthOfSides(option, beside),
      ),
      yAxis: withAllNames(under(writeAxis(option.yAxis ?? {}, language), axis), option),
    }),
  }
}

const PLAIN_TOP = 12

/** Together with the names of the axes, which would else be cut off. */
function containNames(grid: unknown): unknown {
  if (Array.isArray(grid)) return grid.map(containNames)
  if (!isRecord(grid)) return grid
  // Set after the grid's own keys, so that an option cannot undo them.
  return { ...grid, containLabel: false, outerBoundsMode: 'same', outerBoundsContain: 'all' }
}

/** A slider to choose a part of a long chart lies below it. */
const hasSlider = ({ dataZoom }: Part) =>
  [dataZoom].flat().some((each) => isRecord(each) && each.type === 'slider' && each.orient !== 'vertical')

const hasNames = (axis: unknown) => isRecord(axis) && (axis.type === 'category' || axis.type === 'time')

/**
 * True for bars that lie, with names up the side and figures along the bottom; their labels are
 * then written for x. Where both sides have names, as in many heat maps, it is false.
 */
const isLying = ({ xAxis, yAxis }: Part) => hasNames(yAxis) && !hasNames(xAxis)
