/*
 * Runs resolveWorkflowScript on a script written into the workflows folder, then executes the
 * resulting copy to see that tables and folder come out as they went in.
 */
import { existsSync, mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveWorkflowScript } from './workflow-scripts'

const folder = join(homedir(), '.orvan/workflows')

test('a workflow’s script gets its tables and its folder as data, in one copy', async () => {
  mkdirSync(folder, { recursive: true })
  const script = join(folder, 'scan.js')
  const lines = [
    'const tables = (args && args.tables) || []',
    "const path = '__DB_PATH__'",
    'return [tables, path]',
  ]
  writeFileSync(script, lines.join('\n'))
  expect(await resolveWorkflowScript('none')).toBeNull()
  // This path would lead to the script that exists, yet the slash in the name is enough for null.
  expect(await resolveWorkflowScript('../workflows/scan')).toBeNull()
  expect(await resolveWorkflowScript('scan', {})).toBe(script)

  // The quote and the line break would end a string literal, and $& would insert the matched text
  // if replace took it as a pattern.
  const tables = [{ schemaname: 'public', tablename: "a'$&\n" }]
  await resolveWorkflowScript('scan', { tables })
  const database = "o'neil $$ `x`"
  const copy = await resolveWorkflowScript('scan', { tables, database })
  // Two copies were made by now; the second call removed the first.
  expect(readdirSync(folder).filter((name) => name.startsWith('_tmp_'))).toHaveLength(1)
  // eslint-disable-next-line @typescript-eslint/no-implied-eval
  const run = new Function('args', readFileSync(copy!, 'utf8')) as () => unknown
  // Run without args, so the tables can only come from the copy's own text.
  expect(run()).toEqual([tables, `default/${database}`])

  await expect(resolveWorkflowScript('scan', { host: '..', tables })).rejects.toThrow('name of a folder')
  expect(existsSync(join(homedir(), '.orvan/ontology/default', database))).toBe(true)
})
