/*
 * Pins down which colours the schema accepts and with what messages it refuses the others, what
 * the colours of older versions turn into, and which CSS text comes out in the end. The cases work
 * on plain values, without files or shared state.
 */
import { expect, test } from 'vitest'
import { migrateColorValue, migrateLabelColors } from './color-migration'
import { EntityColorSchema } from './entity-color-schema'
import { resolveEntityColor } from './resolve-color'

// An empty list means that the colour is accepted. Otherwise there is one text for each expected
// issue, in order, and each needs to be only a part of the message. `info/007` passes because its
// digits are read as the number 7.
test.each([
  ['foreground/100', []],
  ['info/007', []],
  [{ light: 'oklch(0.7 0.15 20 / 50%)', dark: 'rgba(239,68,68,0.5)', note: 1 }, []],
  [undefined, []],
  ['foreground/101', ['Invalid color "foreground/101"']],
  ['accent/', ['Invalid color']],
  ['warning', ['Invalid color']],
  ['#EF4444', ['Invalid color']],
  [{ light: '#ABCD', dark: 'navy' }, ['Invalid "light" color "#ABCD"', 'Invalid "dark" color "navy"']],
  [{ light: 'hsl(200 50% 40%)' }, ['Invalid "light"']],
  [{ light: 5, dark: 'navy' }, ['requires a "light" field']],
  [{ light: '#EF4444', dark: null }, ['Invalid "dark" color "null"']],
  [null, ['got object']],
  [7, ['got number']],
  [['accent'], ['got object']],
])('the schema says of %j: %j', (color, issues) => {
  const found = EntityColorSchema.optional().safeParse(color).error?.issues ?? []
  expect(found.map((issue) => issue.message)).toEqual(
    issues.map((text) => expect.stringContaining(text) as unknown),
  )
})

test.each([
  ['text-warning', 'info'],
  ['text-error', 'destructive'],
  ['text-foreground/05', 'foreground/5'],
  ['text-foreground/150', 'foreground/100'],
  ['#ff000080', { light: '#ff000080' }],
  ['text-foreground/abc', undefined],
  ['#f00', undefined],
  ['accent', undefined],
  [null, undefined],
  [{ light: '#ff0000' }, undefined],
])('the old colour %j becomes %j', (old, migrated) => {
  expect(migrateColorValue(old)?.migrated).toEqual(migrated)
  // A migrated value must not be migrated again, or a second run would report changes for ever.
  expect(migrateColorValue(migrated)).toBeUndefined()
})

test('migrates colours deep in the label tree, and changes nothing the second time', () => {
  // The entry in the middle has no colour, which must not keep the walk from reaching its
  // children. `accent` is already a current name and doesn't count as a change.
  const config = { labels: [{ color: 'accent', children: [{ children: [{ color: 'text-info' }] }] }] }
  expect(migrateLabelColors(config)).toBe(true)
  expect(config.labels[0]!.children[0]!.children[0]!.color).toBe('info')
  expect(migrateLabelColors(config)).toBe(false)
})

test('resolves theme colours by variable and custom ones by theme', () => {
  expect(resolveEntityColor('accent', true)).toBe('var(--accent)')
  expect(resolveEntityColor('foreground/50', false)).toContain('var(--foreground) 50%')
  expect(resolveEntityColor({ light: '#111', dark: '#eee' }, true)).toBe('#eee')
  expect(resolveEntityColor({ light: '#111' }, false)).toBe('#111')
  expect(resolveEntityColor({ light: '#111' }, true)).toContain('from #111')
})
