/*
 * Checks which one path is opened for a name, with four files and a search that are made up here.
 */
import { expect, test } from 'vitest'
import { openSessionFile } from './open-session-file'

const FILES = ['/work/src/app.ts', '/work/old/notes.md', '/chat/data/sales.csv', '/chat/data/notes.md']
const api = {
  // The slash keeps '/work' from taking in '/workshop'. The name is compared by its end only, so
  // the code under test has to sort out longer names itself.
  searchFiles: (folder: string, name: string) =>
    Promise.resolve(
      FILES.filter((path) => path.startsWith(`${folder}/`) && path.endsWith(name)).map((path) => ({
        name: path.split('/').at(-1)!,
        path,
        type: 'file' as const,
        relativePath: path.slice(folder.length + 1),
      })),
    ),
}

// './data/notes.md' is not in the working folder and is then found by its last part below '/chat'.
// 'gone.csv' is found nowhere, so its resolved path is opened.
test.each([
  ['src/app.ts', '/work/src/app.ts'],
  ['app.ts', '/work/src/app.ts'],
  ['sales.csv', '/chat/data/sales.csv'],
  ['./data/notes.md', '/chat/data/notes.md'],
  ['/work/notes.md', '/work/old/notes.md'],
  ['gone.csv', '/work/gone.csv'],
])('%s opens %s', async (named, wanted) => {
  const opened: string[] = []
  await openSessionFile(api, named, { working: '/work', own: '/chat' }, (path) => opened.push(path))
  expect(opened).toEqual([wanted])
})
