/*
 * Records a series of tool calls in an in-memory transcript, hands its records to
 * `droppedWorkRecords` and checks the first calls listed in the summary record that comes last.
 */
import { expect, test } from 'vitest'
import { droppedWorkRecords } from './dropped-work'
import { openMemoryTranscript } from './transcript'

test('of what was done for a message that was taken back, all is told that may have changed something', () => {
  const { append, records } = openMemoryTranscript('s')
  const call = (name: string) =>
    append({ type: 'assistant', message: { parts: [{ functionCall: { id: name, name, args: {} } }] } })
  // `get_or_create` counts although it begins with `get_`, which makes a read only where neither
  // `or_` nor `and_` follows.
  const changes = ['mcp__tasks__create_list', 'mcp__search__drop_index', 'mcp__crm__get_or_create', 'edit']
  changes.forEach(call)
  const others = ['read_file', 'mcp__tavrel__list_tables', 'mcp__tavrel__execute_select_sql']
  for (const name of [...others, 'mcp__session__SubmitPlan']) call(name)
  call('write_file')
  const refused = {
    id: 'write_file',
    name: 'write_file',
    response: { error: 'Not allowed', hasNotRun: true },
  }
  append({ type: 'tool_result', message: { parts: [{ functionResponse: refused }] } })
  for (let i = 0; i < 30; i++) call('run_shell_command')
  const { calls } = droppedWorkRecords(records).at(-1)!.systemPayload as { calls: string[] }
  // A shell command in fifth place proves that what was recorded between, the refused `write_file`
  // included, is left out.
  expect(calls.slice(0, 5)).toEqual([...changes, 'run_shell_command'].map((name) => `${name} {}`))
})
