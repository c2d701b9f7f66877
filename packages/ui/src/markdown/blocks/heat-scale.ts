/*
 * Builds the colour scale for the heat maps of an option. It gathers the third value of their
 * points and of the dataset's rows, keeps the finite numbers, and spans the colours from the least
 * to the greatest.
 */
import { isRecord } from '@lumet/core/is-record'
import { writeNumber } from './chart-numbers'
import type { Part } from './chart-parts'

/**
 * A point may be a list, a record with a list as its value, or a table's row with a key for each
 * column. A bare number gives no values.
 */
const valuesOf = (point: unknown): unknown[] => {
  const value = isRecord(point) && 'value' in point ? point.value : point
  return Array.isArray(value) || isRecord(value) ? Object.values(value) : []
}

/** Which colour stands for which value of a heat map. Without it, all cells would have the same. */
export function scaleHeat(
  { series, dataset }: Part,
  colors: [low: string, high: string],
  language: string,
): Part | undefined {
  const all = [series].flat().filter(isRecord)
  const seriesIndex = all.flatMap(({ type }, i) => (type === 'heatmap' ? [i] : []))
  if (seriesIndex.length === 0) return undefined
  const tables = [dataset].flat().map((table) => isRecord(table) && table.source)
  const points = [...seriesIndex.map((i) => all[i]!.data), ...tables].filter(Array.isArray).flat()
  // The first two say where a cell lies.
  const heats = points
    .map((point) => valuesOf(point)[2])
    .filter((heat) => typeof heat === 'number' || (typeof heat === 'string' && heat.trim() !== ''))
    .map(Number)
    .filter(Number.isFinite)
  // Folded, because spreading a very large map into the arguments of Math.min could overflow the
  // stack.
  const min = heats.reduce((least, heat) => Math.min(least, heat), Infinity)
  const max = heats.reduce((most, heat) => Math.max(most, heat), -Infinity)
  if (heats.length === 0) return undefined
  const formatter = (heat: number) => writeNumber(heat, language)
  const text = [max, min].map(formatter)
  return { type: 'continuous', seriesIndex, min, max, text, formatter, inRange: { color: colors } }
}
