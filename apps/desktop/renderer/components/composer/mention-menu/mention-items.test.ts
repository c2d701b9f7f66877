/*
 * Pins down how a mention is recognised before the caret, how items are ranked for a filter, and
 * what text a picked skill leaves in the message.
 */
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { expect, test } from 'vitest'
import { filterMentions, findMentionTrigger, skillItem, writeMention } from './mention-items'

test.each([
  ['@|', 0, ''],
  ['use (@pp|) now', 5, 'pp'],
  ['a\n@my plan.md|', 2, 'my plan.md'],
  ['@a @b|', 3, 'b'],
  ['me@example|', undefined, undefined],
  ['meet @ 5|', undefined, undefined],
  ['@über|', 0, 'über'],
  ['看 @销售 计划|', 2, '销售 计划'],
  ['看 @销售，计划|', undefined, undefined],
  ['你好，@销售|', 3, '销售'],
  ['请看@销售|', 2, '销售'],
  [`x@${'y'.repeat(100)}|`, undefined, undefined],
  [`@${'y'.repeat(100)}|`, 0, 'y'.repeat(100)],
  [`@${'y'.repeat(101)}|`, undefined, undefined],
])('%j', (marked, start, filter) => {
  // The "|" marks the caret: its index is the cursor, and it is taken out of the text. For "x@"
  // and 100 letters the cursor is 102, so the searched slice still begins at 0 and shows the "x"
  // that forbids a mention.
  const trigger = findMentionTrigger(marked.replace('|', ''), marked.indexOf('|'))
  expect([trigger?.start, trigger?.filter]).toEqual([start, filter])
})

const skill = (slug: string, fields: Partial<LoadedSkill> = {}, description = '') =>
  skillItem({
    slug,
    metadata: { name: slug, description },
    content: '',
    path: `/skills/${slug}`,
    source: 'workspace',
    ...fields,
  })

test('what begins with the text comes first, what only describes it last and not for several words', () => {
  const items = [
    skill('x', {}, 'for sales data'),
    skill('wholesales'),
    skill('my-sales'),
    skill('sales-report'),
  ]
  const found = (filter: string) => filterMentions(items, [], filter).map(({ label }) => label)
  // The space at the end is trimmed, so this still counts as one word and finds "x" by its
  // description.
  expect(found('Sales ')).toEqual(['sales-report', 'my-sales', 'wholesales', 'x'])
  expect(found('sales d')).toEqual([])
  // Plain lower-casing turns "İ" into "i" and a combining dot, which "fiyat" doesn't contain.
  expect(filterMentions([skill('fiyat', { source: 'workspace' })], [], 'FİYAT')).toHaveLength(1)
})

test("a skill's mention says where it is from", () => {
  const mentions = [
    skill('a'),
    skill('b', { source: 'global' }),
    skill('c', { path: '', source: 'provider' }),
  ]
  // The last skill has an empty path and so gets no qualifier.
  expect(mentions.map((item) => writeMention(item, 'shop'))).toEqual([
    '[skill:shop:a]',
    '[skill:.agents:b]',
    '[skill:c]',
  ])
})
