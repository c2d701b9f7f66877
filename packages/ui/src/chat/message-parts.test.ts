/*
 * Checks how a user's text is split into typed text, mentions and links, and how the follow-up
 * notes are taken off its end.
 */
import { contentBadgesToTextElements } from '@lumet/core/text-elements'
import { expect, it } from 'vitest'
import { splitFollowUps, splitMessageText } from './message-parts'

it('tells mentions and web addresses from typed text, also behind wide characters', () => {
  const content = '😀 see @a.csv (https://a.test/x?y=1).'
  // Offsets count UTF-16 units: the emoji takes two, so the mention runs from 7 to 13.
  const start = content.indexOf('@')
  const badge = {
    type: 'file' as const,
    label: 'a.csv',
    rawText: '@a.csv',
    start,
    end: start + 6,
    filePath: '/a.csv',
  }
  expect(splitMessageText(content, contentBadgesToTextElements(content, [badge]))).toEqual([
    { type: 'text', text: '😀 see ' },
    { type: 'badge', badge },
    { type: 'text', text: ' (' },
    { type: 'link', url: 'https://a.test/x?y=1' },
    { type: 'text', text: ').' },
  ])
})

it('takes the notes off the end of a message', () => {
  const followUps = '**Follow-ups**\n\n> [#1] total\n→ why?'
  expect(splitFollowUps(`Hello\n\n---\n\n${followUps}`)).toEqual({ text: 'Hello', followUps })
  expect(splitFollowUps(followUps)).toEqual({ text: '', followUps })
  // A rule alone cuts nothing; the heading of the notes must follow it.
  expect(splitFollowUps('a\n\n---\n\nb')).toEqual({ text: 'a\n\n---\n\nb' })
})
