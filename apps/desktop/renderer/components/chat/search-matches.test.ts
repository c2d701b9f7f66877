/*
 * Checks how many matches a search counts in a turn, by the place where the text stands.
 */
import type { Message, StoredAttachment } from '@lumet/shared/sessions/message-types'
import type { AssistantTurn } from '@lumet/ui/chat/turn-types'
import { expect, test } from 'vitest'
import { findSearchMatches } from './search-matches'

// 'margins' stands twice in the remark but not in the response, so it counts once. 'done' counts
// twice for the response, and its third place in the remark adds nothing. 'discount' stands in a
// tool's activity, which is not searched.
test('what an agent only remarked between its steps leads to the turn once', () => {
  const remark = { id: 'a', type: 'intermediate', status: 'completed', timestamp: 1 } as const
  const turn: AssistantTurn = {
    type: 'assistant',
    turnId: 'turn',
    timestamp: 1,
    isStreaming: false,
    isComplete: true,
    activities: [
      { ...remark, content: 'Margins fell; margins of May rose. Done soon.' },
      { ...remark, id: 'b', type: 'tool', content: 'discount' },
    ],
    response: { text: 'Done and done.', isStreaming: false },
  }
  const count = (query: string) => findSearchMatches([turn], query).length
  expect(['margins', 'done', 'discount'].map(count)).toEqual([1, 2, 0])
})

// One match is in the file's name and one in the content, both without regard to case.
test('a message is found by the names of its files, too', () => {
  const attachments = [{ name: 'Tom_Weiß.pdf' } as StoredAttachment]
  const message: Message = { id: 'm', role: 'user', content: 'Is Tom good?', timestamp: 1, attachments }
  expect(findSearchMatches([{ type: 'user', message }], 'tom')).toHaveLength(2)
})
