/*
 * Runs `keepShownFiles` against real files and reads the result back through `findShownFile`,
 * which gives the original path while that file is unchanged and the copy once it has been
 * rewritten. The agent is a fake that refuses paths containing "private". The message has to be in
 * the session before its files are kept, because they are attached to it by its id.
 */
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { findShownFile } from '../../services/shown-files'
import { createTestContext, fakeAgent } from '../fixtures/test-context'
import { keepShownFiles } from './keep-shown-files'

const allow = (path: string) => Promise.resolve(path)
const dadud = fakeAgent({ mayReadFile: (path) => Promise.resolve(!path.includes('private')) })

test('an answer keeps its files as they were, however often they are written anew', async () => {
  const context = createTestContext({ ensureMessagesLoaded: () => Promise.resolve() })
  const managed = context.addSession('s', { dadud })
  const { rootPath } = managed.workspace
  const folder = getSessionPath(rootPath, 's')
  mkdirSync(folder, { recursive: true })
  const [picture, table, same] = ['fig.png', 'data.json', 'same.png'].map((name) => join(rootPath, name))
  const write = (day: string) => {
    writeFileSync(picture!, `${day}'s picture`)
    writeFileSync(table!, `${day}'s table`)
  }
  const answer = async (messageId: string) => {
    // The missing and the forbidden picture come first, so this also shows that a failure skips
    // one file and not those after it.
    const text = `![](missing.png) ![](private.png) ![](fig.png) ![](same.png)\n\`\`\`datatable\n{"src":"${table}"}\n\`\`\``
    managed.messages.push({ id: messageId, role: 'assistant', content: text, timestamp: 1 })
    await keepShownFiles(context, managed, { type: 'text_complete', text, messageId, timestamp: 1 })
  }
  const shownBy = (messageId: string) => {
    const { shownFiles = [] } = managed.messages.find(({ id }) => id === messageId)!
    return Promise.all(shownFiles.map((file) => findShownFile(file, folder, allow)))
  }

  writeFileSync(same!, 'always')
  writeFileSync(join(rootPath, 'private.png'), 'not for agents')
  write('Monday')
  await answer('monday')
  expect(await shownBy('monday')).toEqual([picture, same, table])
  write('Tuesday')
  await answer('tuesday')
  const [old, unchanged, oldTable] = await shownBy('monday')
  expect([old, oldTable].map((path) => readFileSync(path!, 'utf8'))).toEqual([
    "Monday's picture",
    "Monday's table",
  ])
  // No write bit is set for owner, group or others, so the copy can't be changed by accident.
  expect(statSync(old!).mode & 0o222).toBe(0)
  expect(unchanged).toBe(same)
  expect(await shownBy('tuesday')).toEqual([picture, same, table])
  // Monday leaves three copies and Tuesday adds two, for the picture and the table; the unchanged
  // `same.png` shares its first copy.
  expect(readdirSync(join(folder, '.shown'))).toHaveLength(5)

  // With the copies and the original both gone, nothing is left to show.
  rmSync(folder, { recursive: true })
  rmSync(picture!)
  expect((await shownBy('monday'))[0]).toBeNull()
})

test('a picture that is still being written is kept once it is whole', async () => {
  const context = createTestContext({ ensureMessagesLoaded: () => Promise.resolve() })
  const managed = context.addSession('s', { dadud })
  const folder = getSessionPath(managed.workspace.rootPath, 's')
  mkdirSync(folder, { recursive: true })
  const path = join(managed.workspace.rootPath, 'fig.png')
  const text = '![](fig.png)'
  managed.messages.push({ id: 'a', role: 'assistant', content: text, timestamp: 1 })
  writeFileSync(path, 'half')
  // Not awaited yet: the rest of the picture has to be written while the copying is under way.
  const kept = keepShownFiles(context, managed, { type: 'text_complete', text, messageId: 'a', timestamp: 1 })
  setTimeout(() => writeFileSync(path, 'half and half'), 300)
  await kept
  const { copy } = managed.messages[0]!.shownFiles![0]!
  expect(readFileSync(join(folder, copy), 'utf8')).toBe('half and half')
})
