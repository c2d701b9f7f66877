/*
 * Checks which blocks arrangeSections hides for a set of closed headings, each named by its title
 * and count.
 */
import { expect, it } from 'vitest'
import { arrangeSections } from './collapsible-sections'

it('hides what stands below a closed heading, up to the next of its level', () => {
  const blocks = ['# A', 'text', '## B', 'under b', '### C', '## B', 'under the second b', '# D']
  const hidden = (...closed: string[]) =>
    arrangeSections(blocks, new Set(closed)).flatMap(({ isHidden }, i) => (isHidden ? blocks[i] : []))
  expect(hidden()).toEqual([])
  expect(hidden('B 1')).toEqual(['under b', '### C'])
  // The closed second B lies within the closed A, which hides everything up to # D.
  expect(hidden('A 1', 'B 2')).toEqual(blocks.slice(1, 7))
})
