/*
 * Checks when a chart without a legend of its own gets one from the names of its series, and when
 * none is made.
 */
import { expect, it } from 'vitest'
import { findLegend } from './chart-legend'

const a = { type: 'line', name: 'A' }
const b = { type: 'line', name: 'B' }

// An opacity of 0 drops the name of B, and a single name needs no legend.
it.each([
  ['two curves', { series: [a, b] }, { data: ['A', 'B'] }],
  ['one curve above a band', { series: [a, { ...b, lineStyle: { opacity: 0 } }] }, undefined],
  ['curves named at their ends', { series: [{ ...a, endLabel: { show: true } }, b] }, undefined],
  ['slices', { series: [{ type: 'pie', name: 'A' }, b] }, undefined],
  ['an option that hides it', { legend: { show: false }, series: [a, b] }, { show: false }],
])('finds the legend of %s', (_, option, legend) => {
  expect(findLegend(option)).toEqual(legend)
})
