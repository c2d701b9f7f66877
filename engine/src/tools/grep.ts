import { expandPath, isPathInsideOrEqual } from '@lumet/shared/utils/paths'
import iconv from 'iconv-lite'
import { isUtf8 } from 'node:buffer'
import { join, relative } from 'node:path'
import { listWaysToWrite } from '@lumet/shared/utils/stored-names'
import * as z from 'zod'
import { CUT_NOTICE } from '../shorten-text'
import { findWholeFolder, patternBelow } from './glob'
import { hideLoginsInFile } from './hidden-logins'
import { showFoundParts } from './long-lines'
import { findReadableFiles } from './readable-files'
import { runRipgrep } from './ripgrep'
import { findOlderEncodings } from './text-encoding'
import { findTextsWithZeros } from './texts-with-zeros'
import { defineTool } from './tool'

// Whoever may not read a file may not search it either.
const RULE_NAMES = ['Grep', 'Read']

/** Else "it stands nowhere" would be said of a folder of PDFs. */
const NOTHING_FOUND =
  'Nothing found in text files. PDFs, office documents and encoded mails were not searched: read those that may hold it.'

/** A pattern with a folder in it may be meant from the working folder on, or from where the search begins. */
function globOptions(glob: string, path: string, cwd: string): string[] {
  const folder = expandPath(path, cwd)
  const base = isPathInsideOrEqual(cwd, folder) ? relative(cwd, folder) : folder
  const isAmbiguous = base !== '' && glob.includes('/') && !glob.startsWith('!')
  return [glob, ...(isAmbiguous ? [patternBelow(base, glob)] : [])]
    .flatMap(listWaysToWrite)
    .map((each) => `--glob=${each}`)
}

/** In capitals, izmir is İZMİR in Turkish, and ışık is IŞIK: ripgrep knows of neither. */
const withTurkishCapitals = (pattern: string) =>
  /[\\[{]|\(\?/.test(pattern) ? pattern : pattern.replace(/[iıİ]/gi, '[iIıİ]')

/** Finds the same lines. Else what was found would begin where its line does, and of a long line only that be shown. */
const withoutLead = (pattern: string) => pattern.replace(/^\^?\.\*\??(?=[^|*+?{])/, '')

/** Gives the lines found. Older files write the same word in other bytes. */
async function searchInAllEncodings(
  pattern: string,
  searchFor: (...more: string[]) => Promise<string>,
): Promise<string[]> {
  const [found, ...older] = await Promise.all([
    searchFor(),
    ...findOlderEncodings(pattern).map(async (encoding) => {
      // What is wrong with the search, the first one says.
      const others = splitLines(await searchFor(`--encoding=${encoding}`).catch(() => ''))
      // In another encoding, an ó of UTF-8 ends with an ł. Some of its bytes are no letters there, and read as controls.
      return others.filter((line) => {
        const text = line.slice(findPlace(line).length)
        return !/[\x80-\x9f]/.test(text) && !isUtf8(iconv.encode(text, encoding))
      })
    }),
  ])
  const lines = splitLines(found)
  // Of a list that is cut, nobody can tell what it had.
  if (lines.some((line) => CUT_NOTICE.test(line))) return lines
  const known = new Map<string, string>()
  for (const line of [...lines, ...older.flat()]) {
    const place = findPlace(line)
    if (!known.has(place)) known.set(place, line)
  }
  return [...known.values()]
}

export const grepTool = defineTool({
  name: 'grep',
  kind: 'search',
  ruleNames: RULE_NAMES,
  description:
    'Searches the contents of text files for a regular expression, not of PDFs, office documents and encoded mails. Ignored files are left out. Gives file, line number and line, of a long line the parts around what was found.',
  args: z.object({
    pattern: z.string().describe('Regular expression'),
    path: z.string().default('.').describe('File or folder to search in'),
    glob: z.string().optional().describe('Only files with such names, such as "*.sql"'),
    ignore_case: z.boolean().optional(),
  }),
  title: ({ pattern }) => pattern,
  target: ({ path }, cwd) => expandPath(path, cwd),
  async run({ pattern, path, glob, ignore_case }, { session, signal }) {
    const start = expandPath(path, session.cwd)
    const whole = glob ? findWholeFolder(glob, start) : undefined
    const globs = glob && !whole ? globOptions(glob, path, session.cwd) : []
    const options = [
      '--line-number',
      '--no-heading',
      '--with-filename',
      '--null',
      '--sort=path',
      // Lines of Windows files end before both signs. Whoever looks for the first of them must find it.
      ...(/\\r|\r/.test(pattern) ? [] : ['--crlf']),
      ...(ignore_case ? ['--ignore-case'] : []),
      `--regexp=${withoutLead(ignore_case ? withTurkishCapitals(pattern) : pattern)}`,
    ]
    const place = whole ?? start
    const isInside = isPathInsideOrEqual(session.cwd, place)
    // Behind a whole path, ripgrep would find nothing in `data` where `data/*` is ignored.
    const paths = ['--', isInside ? `./${relative(session.cwd, place)}` : place]
    const base = path === '.' ? './' : join(session.cwd, '/')
    const run = (more: string[], files = paths) =>
      runRipgrep({ options: more, paths: files, cwd: session.cwd, signal })
    const damaged = findTextsWithZeros((...more) => run([...globs, ...more]), session.cwd).catch(() => [])
    const searchFor = async (...more: string[]) => {
      const all = [...more, ...options, '--max-columns=500', '--max-columns-preview']
      const found = await run([...globs, ...all])
      const files = await damaged
      return files.length ? found + (await run(['--text', ...all], ['--', ...files])) : found
    }
    const found = await showFoundParts(await searchInAllEncodings(pattern, searchFor), session.cwd, (files) =>
      run(['--text', '--only-matching', '--byte-offset', ...options], ['--', ...files]),
    )
    const isReadable = findReadableFiles({ path, cwd: session.cwd, names: RULE_NAMES })
    const lines = found.flatMap((line) => {
      const end = line.indexOf('\0')
      // A line without its file is the rest of one that was cut, or says so.
      if (end < 0) return line === '' || CUT_NOTICE.test(line) ? [line] : []
      const file = line.slice(0, end)
      if (!isReadable(file)) return []
      const shown = hideLoginsInFile(line, file).replace(/^\.\//, () => base)
      return [shown.replace('\0', ':').replaceAll('\0', '')]
    })
    return lines.join('\n').trim() || NOTHING_FOUND
  },
})

const splitLines = (text: string) => text.trimEnd().split(/\r?\n/)

/** The file and the number of a line that was found. */
const findPlace = (line: string) => /^[^\0]*\0\d+:/.exec(line)?.[0] ?? line
