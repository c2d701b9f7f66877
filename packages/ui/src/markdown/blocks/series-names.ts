import { isRecord } from '@lumet/core/is-record'
import { readPageColors } from '../../lib/page-colors'
import { WRAPPED } from './all-names'
import { ROOMY_WIDTH, type Beside } from './chart-legend'
import { under, type Part } from './chart-parts'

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

/** So that the names and numbers of each kind of series can be read. */
export function makeRoomForNames(series: unknown, beside: Beside, width: number): unknown {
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
