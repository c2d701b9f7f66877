/*
 * Checks that the instructions of a called skill reach the model exactly once after one
 * compaction, after two, and while the calling message is still worked on.
 */
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { expect, it } from 'vitest'
import { buildChatMessages } from './chat-messages'
import { openMemoryTranscript } from './transcript'

it('goes on by the skills that the user called before the conversation was summed up', () => {
  const content = 'Leave out returned orders.'
  const metadata = { name: 'Close', description: 'Closes a month' }
  const skills: LoadedSkill[] = [{ slug: 'close', metadata, content, path: '/close', source: 'project' }]
  const { records, append } = openMemoryTranscript('s')
  const say = (text: string) => append({ type: 'user', message: { parts: [{ text }] } })
  const sumUp = (rest = {}) =>
    append({ type: 'system', subtype: 'compaction', systemPayload: { summary: 'All is well.', ...rest } })
  // Splitting gives one piece more than the text occurs, hence the minus one.
  const countTold = () => JSON.stringify(buildChatMessages(records, { skills })).split(content).length - 1

  say('@close November')
  sumUp()
  say('And December?')
  expect(countTold()).toBe(1)
  sumUp()
  expect(countTold()).toBe(1)
  // The message that is worked on stands there itself.
  records.splice(1)
  // With workedOn at index 0 the summed-up part is empty, so the instructions come with the
  // message alone and not a second time beside the summary.
  sumUp({ workedOn: records[0]!.uuid })
  expect(countTold()).toBe(1)
})
