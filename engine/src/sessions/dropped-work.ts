import { cutText } from '@lumet/core/cut-text'
import { isHandoverTool } from '@lumet/shared/dadud/session-tools'
import type { EngineRecord, NewRecord } from './transcript'

const MAY_CHANGE = /^(edit|write_file|run_shell_command)$/
/** By the tool's own name: `create_list` changes something, and so may all tools of a server called `search`. */
const ONLY_READS =
  /^((describe|find|get|list|read|search|select|show)(_(?!or_|and_)|$)|kb_search$|execute_select_)/

/** Most commands only look around, and must not displace the one that changed something. */
const MAX_CALLS = 100
const MAX_CALL_LENGTH = 300

/** A plan that went with its message has to be handed in again, and a sign-in to be asked for. */
const mayHaveChanged = (name: string): boolean =>
  MAY_CHANGE.test(name) ||
  (name.startsWith('mcp__') && !isHandoverTool(name) && !ONLY_READS.test(name.split('__').at(-1)!))

function callsOf({ subtype, systemPayload, message }: EngineRecord, notRun: Set<string>): string[] {
  // The user went back before, and now further.
  if (subtype === 'dropped_work') return systemPayload?.calls as string[]
  return (message?.parts ?? [])
    .flatMap(({ functionCall: call }) => call ?? [])
    .filter(({ id, name }) => mayHaveChanged(name) && !notRun.has(id))
    .map(({ name, args }) => cutText(`${name} ${JSON.stringify(args)}`, MAX_CALL_LENGTH))
}

/**
 * For a chat that goes back to before these records: what the agent has changed in them is changed all the same, and the
 * same task would else be done twice. Its calls stay in the transcript with their results, unseen: a text of the user's
 * that it replaced may stand nowhere else.
 */
export function droppedWorkRecords(dropped: EngineRecord[]): NewRecord[] {
  const parts = dropped.flatMap(({ message }) => message?.parts ?? [])
  const results = parts.map((part) => part.functionResponse)
  const notRun = new Set(results.flatMap((result) => (result?.response.hasNotRun ? [result.id] : [])))
  const calls = dropped.flatMap((record) => callsOf(record, notRun)).slice(-MAX_CALLS)
  if (calls.length === 0) return []
  const text = `The user took back what was said from here on, and says it anew. What you did then may be done all the same: look before you repeat it.\n${calls.map((call) => `- ${call}`).join('\n')}`
  const kept = parts.flatMap<NewRecord>(({ functionCall: call }) => {
    if (!call) return []
    const response = results.find((result) => result?.id === call.id)?.response
    const { name, args } = call
    return [{ type: 'system', subtype: 'dropped_call', systemPayload: { name, args, response } }]
  })
  return [...kept, { type: 'system', subtype: 'dropped_work', systemPayload: { text, calls } }]
}
