/*
 * Checks the rules for adding, updating and removing annotations, first on plain message lists and
 * then through a session whose save fails. The fixtures give valid annotations for message m in
 * session s, so each case spoils just what it is about. The refusals are compared by their full
 * text, which also fixes the order of the checks.
 */
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import type { Message } from '@lumet/shared/sessions/message-types'
import { expect, test } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { addAnnotation, removeAnnotation, updateAnnotation, type AnnotationResult } from './annotations'
import { addMessageAnnotation, removeMessageAnnotation } from './annotation-edits'

/**
 * The given fields replace whole top-level ones: a case that changes the target has to spread the
 * default target itself to keep its selectors.
 */
function annotation(id: string, fields: Partial<AnnotationV1> = {}): AnnotationV1 {
  return {
    id,
    schemaVersion: 1,
    createdAt: 1,
    intent: 'highlight',
    body: [{ type: 'highlight' }],
    target: {
      source: { sessionId: 's', messageId: 'm' },
      selectors: [{ type: 'text-position', start: 0, end: 3 }],
    },
    ...fields,
  }
}

const messagesWith = (...annotations: AnnotationV1[]): Message[] => [
  { id: 'm', role: 'assistant', content: 'Hi', timestamp: 1, annotations },
  { id: 'other', role: 'assistant', content: 'Hi', timestamp: 1 },
]

/**
 * As many as one message may have, so that a single further one is refused.
 */
const many = Array.from({ length: 200 }, (_, index) => annotation(`a${index}`))
/**
 * Gives an annotation whose JSON has exactly this many bytes. With 5 bytes left to fill, the text
 * is two é of two bytes each and one x. As é is a single character, a limit that counted
 * characters would let the oversized one pass.
 */
const large = (bytes: number): AnnotationV1 => {
  // The JSON with an empty text is plain ASCII, so its length in characters is also its length in
  // bytes.
  const rest = JSON.stringify(annotation('new', { meta: { text: '' } })).length
  return annotation('new', {
    meta: { text: 'é'.repeat((bytes - rest) >> 1) + 'x'.repeat((bytes - rest) & 1) },
  })
}

test('a change gives the whole new list', () => {
  const elsewhere = { sessionId: 'another', messageId: 'm' }
  // The foreign session id and the schema version 7 are not refused but overwritten: the result
  // below has session s and version 1.
  const given = annotation('a', {
    schemaVersion: 7 as 1,
    target: { ...annotation('a').target, source: elsewhere },
  })
  const added = addAnnotation(messagesWith(), 's', 'm', given)
  expect(added).toMatchObject({ messageId: 'm', annotations: [annotation('a')] })
  // The patch tries to change the id and the version too; the expected annotation keeps a and 1,
  // and takes over only meta.
  const patch = { id: 'b', schemaVersion: 2 as 1, meta: { followUp: { text: 'Why?' } } }
  const updated = updateAnnotation(messagesWith(annotation('a')), 's', 'm', 'a', patch)
  const updatedAt = expect.any(Number) as number
  expect(updated).toMatchObject({ annotations: [annotation('a', { meta: patch.meta, updatedAt })] })
  const removed = removeAnnotation(messagesWith(annotation('a')), 's', 'm', 'a')
  expect(removed).toMatchObject({ annotations: [] })
  // Exactly at the limit is still allowed; one byte more is refused in the table below.
  expect(addAnnotation(messagesWith(), 's', 'm', large(32_768))).toHaveProperty('annotations')
})

/**
 * The list is full by default. The cases for size and duplicates thus also show that those checks
 * come before the one for the limit.
 */
const add = (given: AnnotationV1, messages = messagesWith(...many)): AnnotationResult =>
  addAnnotation(messages, 's', 'm', given)
const wrongSource = { sessionId: 's', messageId: 'x' }

// The results are worked out while the table is built, which works because a refusal is returned
// and not thrown.
test.each<[string, AnnotationResult]>([
  ['add annotation: message x not found in session s', addAnnotation([], 's', 'x', annotation('a'))],
  [
    'add annotation: invalid annotation payload for message m',
    add({ ...annotation('a'), target: undefined } as never),
  ],
  [
    'add annotation: target source.messageId mismatch (x !== m)',
    add(annotation('a', { target: { ...annotation('a').target, source: wrongSource } })),
  ],
  ['add annotation: payload too large (32769 bytes > 32768) on message m', add(large(32_769))],
  ['add annotation: duplicate annotation id a0 on message m', add(annotation('a0'))],
  ['add annotation: per-message limit reached (200) on message m', add(annotation('new'))],
  [
    'update annotation: empty selectors patch for annotation a0 on message m',
    updateAnnotation(messagesWith(...many), 's', 'm', 'a0', { target: { selectors: [] } }),
  ],
  [
    'update annotation: target source.messageId mismatch in patch (x !== m)',
    updateAnnotation(messagesWith(...many), 's', 'm', 'a0', { target: { source: wrongSource } }),
  ],
  ['remove annotation: annotation x not found on message m', removeAnnotation(messagesWith(), 's', 'm', 'x')],
])('Cannot %s', (reason, result) => {
  expect(result).toEqual({ refusal: `Cannot ${reason}` })
})

test('a note that is refused, or could not be stored, is told as such, and takes no other with it', async () => {
  const saveSession = async () => {}
  const context = createTestContext({ ensureMessagesLoaded: async () => {}, saveSession })
  const managed = context.addSession('s', { messages: messagesWith(annotation('a')) })
  const addNote = (note: AnnotationV1) => addMessageAnnotation(context, 's', 'm', note)
  const remove = () => removeMessageAnnotation(context, 's', 'm', 'a')
  /** Another change is made before it is known that the first can't be stored. */
  const failToStore = async (change: () => Promise<void>, meanwhile: () => Promise<void>) => {
    // Fails one save only: the normal one is put back first, so that the change made in the
    // meantime is stored and doesn't end up in here again.
    context.operations.saveSession = async (_managed, undo) => {
      context.operations.saveSession = saveSession
      await meanwhile()
      undo()
      throw new Error('The disk was full')
    }
    await expect(change()).rejects.toThrow('full')
    return managed.messages[0]!.annotations!.map(({ id }) => id)
  }
  await expect(addNote(large(32_769))).rejects.toThrow('too large')
  // Removing a leaves an empty list, b is added, and the undo puts a back at the end, not at its
  // old place.
  expect(await failToStore(remove, () => addNote(annotation('b')))).toEqual(['b', 'a'])
  // The list goes from b, a to b, a, c, then loses a while c is being saved. The undo takes out c
  // and doesn't bring back a.
  expect(await failToStore(() => addNote(annotation('c')), remove)).toEqual(['b'])
})
