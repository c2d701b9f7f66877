/*
 * Checks the pure functions behind the "/" menu: how commands, skills and folders become sections,
 * how a filter narrows them, which row is picked first and where a trigger begins.
 */
import { expect, test } from 'vitest'
import {
  createFolderSection,
  createOrvanSlashSections,
  filterSlashSections,
  findFirstPick,
  findSlashTrigger,
} from './slash-items'

const labels = (commands: string[], skills: string[] = []) =>
  createOrvanSlashSections(
    commands.map((name) => ({ name })),
    skills,
  ).flatMap(({ items }) => items.map(({ label }) => label))

// Leading slashes go before names are compared, so "/skills" is hidden like "skills". "review" is
// both a command and a skill, and the command stays.
test('engine commands come before skills, without hidden and repeated names', () => {
  expect(labels(['model', '/skills', 'status', 'review'], ['skills', 'review', 'commit'])).toEqual([
    '/status',
    '/review',
    '/commit',
  ])
  // An empty list of commands brings in the fallback ones, and the skills still follow them.
  expect(labels([], ['commit'])).toEqual(expect.arrayContaining(['/compress', '/commit']))
})

test('a command without a description shows its input hint', () => {
  const input = { hint: ' [instructions] ' }
  const [section] = createOrvanSlashSections([{ name: 'a', description: ' ', input }, { name: 'b' }], [])
  expect(section!.items.map(({ description }) => description)).toEqual([
    '[instructions]',
    'Orvan Code command',
  ])
})

// "/home/me2" begins with the same letters as the home folder but isn't inside it, so its path
// stays whole.
test('folders are listed by name, those below the home folder from there on', () => {
  const [section] = createFolderSection(['/home/me/Zeta', '/home/me2/alpha', '/home/me'], '/home/me')
  expect(section!.items.map(({ label, description }) => [label, description])).toEqual([
    ['alpha', '/home/me2/alpha'],
    ['me', '~'],
    ['Zeta', '~/Zeta'],
  ])
})

// The bar marks the caret. In the third case the line starts at 2, so the filter is "b c", spaces
// included; in the sixth the slash is on an earlier line and doesn't count.
test.each([
  ['/|', 0, ''],
  ['fix this /com|', 9, 'com'],
  ['a\n/b c|', 2, 'b c'],
  ['/a /b|', 0, 'a /b'],
  ['and/or|', undefined, undefined],
  ['/sta\nmore|', undefined, undefined],
  ['|/sta', undefined, undefined],
])('%j', (marked, start, filter) => {
  const trigger = findSlashTrigger(marked.replace('|', ''), marked.indexOf('|'))
  expect([trigger?.start, trigger?.filter]).toEqual([start, filter])
})

// "/compress" passes the filter by its description alone. "cont" equals no label, so the pick
// falls back to the first row.
test('a command typed out whole is picked before one whose description names it', () => {
  const sections = createOrvanSlashSections([], [])
  const items = filterSlashSections(sections, 'context').flatMap((section) => section.items)
  expect(items.map(({ label }) => label)).toEqual(['/compress', '/context'])
  expect(items[findFirstPick(items, 'context')]!.label).toBe('/context')
  expect(findFirstPick(items, 'cont')).toBe(0)
})
