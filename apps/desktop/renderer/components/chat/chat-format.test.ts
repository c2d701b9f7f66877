/*
 * Pins down three formats that a chat turn passes through: the section of notes below a sent
 * message, the quote that tells the agent which passage a note means, and the file changes read
 * from tool steps. Expected values are written out in full, so a change of a separator, an id or
 * an order of precedence fails here.
 */
import { createAnnotation } from '@lumet/ui/chat/annotations/follow-ups'
import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import { expect, test } from 'vitest'
import { collectFileChangesFromActivities, getFirstFileChangeIdForActivity } from './file-changes'
import { joinFollowUps, normalizeFollowUpsMarkdown, quoteForAgent } from './follow-up-section'

test('notes go out below the message, numbered, and come through a second pass as they are', () => {
  // The first passage holds a blank line and an arrow, which could be taken for the mark before a
  // note; the second shows that long passages aren't shortened.
  const notes = [
    { selectedText: 'first\n\nsecond → third', note: 'make it bold' },
    { selectedText: 'x'.repeat(1200), note: 'shorter' },
  ]
  const section = `**Follow-ups**\n\n> [#1] first second → third\n→ make it bold\n\n---\n\n> [#2] ${'x'.repeat(1200)}\n→ shorter`
  expect(joinFollowUps('Please', notes)).toBe(`Please\n\n---\n\n${section}`)
  // A message of blanks counts as no text, so the separator on top is left out too.
  expect(joinFollowUps(' ', notes)).toBe(section)
  expect(normalizeFollowUpsMarkdown(joinFollowUps('Please', notes))).toBe(`Please\n\n---\n\n${section}`)
  // With no heading found the message itself comes back, not the copy with unified line ends.
  expect(joinFollowUps('No\r\nnotes', [])).toBe('No\r\nnotes')
  // The heading's words stand alone on a line here, but no numbered item follows, so they stay
  // typed text.
  const question = 'What does **Follow-ups** mean here?\n**Follow-ups**\nand this [#1] → that?'
  expect(joinFollowUps(question, [])).toBe(question)
  expect(joinFollowUps(question, notes)).toBe(`${question}\n\n---\n\n${section}`)
  // Numbers are given anew from 1, and `more` joins the last note because no blank line parts it
  // from `e`.
  expect(
    normalizeFollowUpsMarkdown('Hi\nFollow-up annotations:\n[#5] a → b\n c\n---\n> [#9] d → e\nmore'),
  ).toBe('Hi\n\n---\n\n**Follow-ups**\n\n> [#1] a\n→ b c\n\n---\n\n> [#2] d\n→ e more')
  // A blank line after the last note marks what follows as typed text, which moves above the
  // section.
  expect(normalizeFollowUpsMarkdown(`${joinFollowUps('Please', notes)}\n\nAnd\n\nthis`)).toBe(
    `Please\n\nAnd\n\nthis\n\n---\n\n${section}`,
  )
})

test('the agent is told which of several equal passages a note means', () => {
  const shown = '1,200 farms in these regions: North 12.5 South 12.5 All 25'
  // Blanks, pipes and asterisks are ignored in the comparison: `South 12.5` is found once and
  // needs no context, while `12.5` is found twice.
  const answers = ['1,200 farms in these regions:\n\n| North | 12.5 |\n| South | 12.5 |\n| **All** | 25 |']
  const quote = (start: number, end: number) =>
    quoteForAgent(createAnnotation({ sessionId: 's', messageId: 'm' }, shown, { start, end }), answers)
  expect([quote(47, 51), quote(36, 40), quote(41, 51), quote(52, 58)]).toEqual([
    '12.5 (regions: North 12.5 South … All 25)',
    '12.5 (farms in these regions: North … South 12.5 All 25)',
    'South 12.5',
    'All 25',
  ])
})

test('the changes of a turn are read in each form that tools give them', () => {
  const activity = (id: string, toolName: string, toolInput?: Record<string, unknown>): ActivityItem => ({
    id,
    type: 'tool',
    status: 'completed',
    timestamp: 1,
    toolName,
    toolInput,
  })
  // A null edit still takes its index, `changes` wins over `old_string`, and an empty `edits` or
  // `old_string` falls through to the next form. E is no edit and F has no input, so neither gives
  // a change.
  const changes = collectFileChangesFromActivities([
    activity('A', 'Edit', { path: 'a', edits: [{ oldText: '1', newText: '2' }, null] }),
    activity('B', 'Edit', { changes: [{ path: 'x/y', diff: '@@' }, {}], old_string: 'unused' }),
    activity('C', 'Edit', { file_path: 'c', path: 'd', edits: [], old_string: '', oldText: 'o' }),
    activity('D', 'Write', { content: 'new' }),
    activity('H', 'Edit', { path: 'h', old_text: 'before', new_text: 'after' }),
    activity('E', 'Read', { file_path: 'e' }),
    activity('F', 'Write'),
  ])
  expect(changes.map(({ id, filePath, original, modified }) => [id, filePath, original, modified])).toEqual([
    ['A:0', 'a', '1', '2'],
    ['A:1', 'a', '', ''],
    ['B-x/y', 'x/y', '', ''],
    ['B-unknown', 'unknown', '', ''],
    ['C', 'c', 'o', ''],
    ['D', 'unknown', '', 'new'],
    ['H', 'h', 'before', 'after'],
  ])
  // An exact id is looked for first, then the first one that continues the step's id with `:` or
  // `-`.
  expect(['A', 'B', 'C', 'E'].map((id) => getFirstFileChangeIdForActivity(id, changes))).toEqual([
    'A:0',
    'B-x/y',
    'C',
    undefined,
  ])
  // `/w2/a.py` begins with `/w` too, but no separator follows there, so it keeps its whole path.
  const named = ['/w/a.py', './a.py', 'a.py', '/w2/a.py'].map((path) => activity(path, 'Write', { path }))
  expect(collectFileChangesFromActivities(named, '/w').map(({ filePath }) => filePath)).toEqual([
    'a.py',
    'a.py',
    'a.py',
    '/w2/a.py',
  ])
  const replacing = { ...activity('G', 'Write', { content: 'new' }), content: 'Replaced /g' }
  expect(collectFileChangesFromActivities([replacing])).toMatchObject([{ replacesFile: true }])
  const everywhere = activity('H', 'Edit', { old_text: 'a', new_text: 'b', replace_all: true })
  expect(collectFileChangesFromActivities([everywhere])).toMatchObject([{ isEverywhere: true }])
})
