/*
 * Checks how text gets into files, through `writeText` itself and through the tools that edit,
 * read and replace. The tests work on real files in folders below the home directory and compare
 * what is on the drive afterwards. Calls that share a context share its `seenFiles`, which decides
 * whether a file counts as read whole or as changed by somebody else; a new context stands for an
 * agent that has seen nothing yet.
 */
import iconv from 'iconv-lite'
import { execFileSync } from 'node:child_process'
import {
  appendFileSync,
  existsSync,
  linkSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { updateSettings } from '../settings/settings-file'
import { editTool } from './edit'
import { editFile } from './edit-file'
import type { ToolContext } from './tool'
import { readFileTool } from './read-file'
import { stampOf } from './seen-files'
import { writeFileTool } from './write-file'
import { writeText } from './write-text'

/**
 * Only the working folder and an empty record of seen files are there, and the cast hides that the
 * rest is absent. `isConfirmed` is not set, so replacing a file that holds text needs it to be
 * read whole.
 */
const contextOf = (cwd: string) => ({ session: { cwd, seenFiles: new Map() } }) as unknown as ToolContext

test('a file with other names stays one file, and a name may be as long as the drive takes it', () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  writeText(join(cwd, 'a.txt'), 'old and longer', cwd)
  // Both names now lead to one file. If a new file were moved over `a.txt`, `b.txt` would keep the
  // old text; and as the new text is shorter, a rest of the old one would show, too.
  linkSync(join(cwd, 'a.txt'), join(cwd, 'b.txt'))
  writeText(join(cwd, 'a.txt'), 'new', cwd)
  expect(readFileSync(join(cwd, 'b.txt'), 'utf8')).toBe('new')
  // 83 signs of three bytes and `.txt` make 253 bytes, where many drives take 255 at most. A
  // temporary name made by adding to this one would be too long.
  const long = join(cwd, `${'报'.repeat(83)}.txt`)
  // The first round creates the file, the second replaces it.
  for (const text of ['made', 'changed']) {
    writeText(long, text, cwd)
    expect(readFileSync(long, 'utf8')).toBe(text)
  }
})

test('a change that took long replaces nothing that was written meanwhile, in one step or in place', () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const path = join(cwd, 'a.txt')
  // A file with a single name can be replaced in one step, one with a second name has to be
  // written in place; the check must hold for both.
  for (const isLinked of [false, true]) {
    writeFileSync(path, 'old')
    if (isLinked) linkSync(path, join(cwd, 'b.txt'))
    // The stamp is of the state from which the change began. What is written after it must make
    // the write fail.
    const stamp = stampOf(path)
    writeFileSync(path, 'theirs')
    expect(() => writeText(path, 'mine', cwd, { stamp })).toThrow('changed just now')
    expect(readFileSync(path, 'utf8')).toBe('theirs')
  }
})

test('a change that was stopped while it was made leaves the file, and what a killed engine left beside it goes', () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const leftovers = ['a.txt', 'b.txt'].map((name) => `${name}.99999999-0123abcd.tmp`)
  for (const name of ['a.txt', ...leftovers]) writeFileSync(join(cwd, name), 'old')
  // Dated back to 1970, so that they can't be taken for files of a write that is still going on.
  for (const name of leftovers) utimesSync(join(cwd, name), 0, 0)
  // The flag is set before the edit begins, so it has to give up before it replaces anything.
  const stop = new Int32Array([1])
  const edit = { path: 'a.txt', old_text: 'old', new_text: 'new' }
  expect(() => editFile({ edit, cwd, stop })).toThrow('Stopped')
  expect(readFileSync(join(cwd, 'a.txt'), 'utf8')).toBe('old')
  // The leftover of `a.txt` is gone although the edit was stopped; that of `b.txt` stays, as no
  // change was made to that file.
  expect(readdirSync(cwd)).toEqual(['a.txt', leftovers[1]])
})

test('a working folder that was moved is not begun anew in its old place', () => {
  const gone = join(homedir(), 'gone')
  // The working folder itself is missing here, and must not be created along with the file.
  expect(() => writeText(join(gone, 'a.txt'), 'a', gone)).toThrow('does not exist')
  expect(existsSync(gone)).toBe(false)
})

test('new files get the encoding of the settings, others keep theirs', () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const written = (name: string, text: string) => {
    writeText(join(cwd, name), text, cwd)
    return readFileSync(join(cwd, name), 'utf8')
  }
  writeFileSync(join(cwd, 'marked.csv'), '\uFEFFa')
  expect(written('marked.csv', 'b')).toBe('\uFEFFb')
  expect(written('plain.csv', 'a')).toBe('a')
  updateSettings('user', cwd, (settings) => void (settings.general = { defaultFileEncoding: 'utf-8-bom' }))
  // `plain.csv` was made before the setting changed and stays without a mark; only the new file
  // below gets one.
  expect(written('plain.csv', 'b')).toBe('b')
  expect(written('new.csv', 'a')).toBe('\uFEFFa')
})

test('a file keeps its encoding, and is left alone where that is not known or lacks a letter', async () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const context = contextOf(cwd)
  const path = 'old.csv'
  const bytes = () => readFileSync(join(cwd, path))
  const edit = (old_text: string, new_text: string) => editTool.run({ path, old_text, new_text }, context)
  // Read first, since a file that holds text is replaced only if the session knows it whole.
  const write = async (content: string) => {
    await readFileTool.run({ path }, context)
    await writeFileTool.run({ path, content }, context)
  }
  for (const [encoding, old, added] of [
    ['gb18030', 'total,数据\n', '姓名😀 3×25°C'],
    ['utf-16le', 'total,数据\n', 'Zoë'],
    ['shift_jis', 'total,商品名\nりんごとみかんのジュース,120\n送料込みの売上合計,200\n', '追加'],
    ['windows-1252', 'total;München;5 €\n', 'Zoë'],
  ] as const) {
    // Only UTF-16 gets a byte order mark. `iconv.decode` drops it again, so the texts are compared
    // without it.
    writeFileSync(join(cwd, path), iconv.encode(old, encoding, { addBOM: encoding === 'utf-16le' }))
    await edit('total', 'sum')
    await write(`${iconv.decode(bytes(), encoding)}${added}`)
    expect(iconv.decode(bytes(), encoding)).toBe(old.replace('total', 'sum') + added)
  }
  // The file is still the one in windows-1252 from the last round, an encoding that has no such
  // signs.
  await expect(write('数据')).rejects.toThrow('not encoded in UTF-8')
  // Russian, as older programs write it.
  writeFileSync(join(cwd, path), Buffer.from('cff0e8e2e5f2', 'hex'))
  await expect(write('Привет, мир')).rejects.toThrow('not encoded in UTF-8')
  expect(bytes().toString('hex')).toBe('cff0e8e2e5f2')
  // Japanese, too short to tell.
  writeFileSync(join(cwd, path), iconv.encode('売上', 'shift_jis'))
  await expect(write('売上のまとめ')).rejects.toThrow('not encoded in UTF-8')
})

test('a damaged file keeps every byte that a change does not touch', async () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const context = contextOf(cwd)
  const path = 'cut.csv'
  const edit = (old_text: string, new_text: string) =>
    editTool.run({ path, old_text, new_text, replace_all: true }, context)
  // Latin-1 gives one character for each byte, so damaged bytes can be compared, too. For the same
  // reason, `plain` below is UTF-8 text seen as its single bytes.
  const read = () => readFileSync(join(cwd, path), 'latin1')
  const plain = Buffer.from('Köln;Größe;Höhe\n').toString('latin1')
  for (const start of ['', '\xef\xbb\xbf']) {
    // Neither `\xfc` nor a `\xc3` without a second byte is valid UTF-8, while the first line is.
    // The second round has the UTF-8 byte order mark before it.
    writeFileSync(join(cwd, path), `${start}${plain}M\xfcller;1\nK\xc3;2\n`, 'latin1')
    await edit(';', ',')
    expect(read()).toBe(`${start}${plain.replaceAll(';', ',')}M\xfcller,1\nK\xc3,2\n`)
    // Both damaged bytes are read as the same sign, U+FFFD. Written back in their old places, they
    // can still be matched to their bytes.
    const text = (await readFileTool.run({ path }, context)) as string
    await writeFileTool.run({ path, content: text }, context)
    // Nobody can tell which is which.
    const content = text.replace(/(M.*\n)(K.*\n)/, '$2$1')
    await expect(writeFileTool.run({ path, content }, context)).rejects.toThrow('would be damaged')
    // This replaces one damaged place on purpose. The other, `\xc3`, must come through as it was.
    await edit('M\uFFFDller', 'Miller')
    expect(read()).toBe(`${start}${plain.replaceAll(';', ',')}Miller,1\nK\xc3,2\n`)
  }
})

test('a change over several lines fits a file from Windows, which keeps its line ends', async () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const path = 'run.bat'
  writeFileSync(join(cwd, path), 'one\r\ntwo\r\nthree\r\n')
  const context = contextOf(cwd)
  // `old_text` has other line ends than the file and is found all the same; of `new_text`, which
  // mixes both kinds, each line gets those of the file.
  await editTool.run({ path, old_text: 'one\ntwo\n', new_text: '1\n2\r\n' }, context)
  expect(readFileSync(join(cwd, path), 'utf8')).toBe('1\r\n2\r\nthree\r\n')
  await writeFileTool.run({ path, content: '1\n2\n' }, { ...context, isConfirmed: true })
  expect(readFileSync(join(cwd, path), 'utf8')).toBe('1\r\n2\r\n')

  // From here on, the file has both kinds of line ends. Each edit takes those of the place it
  // changes: `3` gets `\r\n`, and `5` only `\n`.
  appendFileSync(join(cwd, path), 'four\n')
  await editTool.run({ path, old_text: '1\n2\n', new_text: 'one\n2\n3\n' }, context)
  await editTool.run({ path, old_text: 'four\n', new_text: '4\n5\n' }, context)
  expect(readFileSync(join(cwd, path), 'utf8')).toBe('one\r\n2\r\n3\r\n4\n5\n')
  // An edit that changes nothing is a mistake, of which the model else never hears.
  const same = editTool.run({ path, old_text: 'one\n2', new_text: 'one\r\n2' }, context)
  // With the line ends fitted, both texts are `one\r\n2`.
  await expect(same).rejects.toThrow('nothing was changed')
})

test('of equal rows, a change says which are meant', async () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const path = 'rows.csv'
  writeFileSync(join(cwd, path), '0,0\n0,0\n0,0\nend')
  const edit = (old_text: string) => editTool.run({ path, old_text, new_text: 'x' }, contextOf(cwd))
  // The text fits at the first row and at the second, which overlap. A count that goes on behind
  // each match would find just one and change rows that may not be meant.
  await expect(edit('0,0\n0,0')).rejects.toThrow('contains the text 2 times')
  // With `end`, only the last two rows fit, so the first one is left.
  await edit('0,0\n0,0\nend')
  expect(readFileSync(join(cwd, path), 'utf8')).toBe('0,0\nx')
})

test('a change is told of signs that it could not see, and succeeds with them', async () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const path = 'book.md'
  writeFileSync(join(cwd, path), 'So\u00adfa. Der Leucht\u00adturm, z.\u00a0B. „hier“.\nEnde')
  const edit = (old_text: string) => editTool.run({ path, old_text, new_text: 'x' }, contextOf(cwd))
  let message = ''
  // If the edit went through, `message` would stay empty and the match below would fail the test.
  await edit('Der Leuchtturm, z. B. „hier“').catch((error: Error) => (message = error.message))
  const named = /"Der.*“"/.exec(message)![0]
  // `String.raw` keeps the backslashes: the error has to spell the hidden signs out as escapes.
  expect(named).toBe(String.raw`"Der Leucht\u00adturm, z.\u00a0B. „hier“"`)
  // The quoted text is valid JSON, so a model can use it as it stands to get the real signs.
  await edit(JSON.parse(named) as string)
  expect(readFileSync(join(cwd, path), 'utf8')).toBe('So\u00adfa. x.\nEnde')
  await expect(edit('Anfang')).rejects.toThrow('does not contain')
})

test('a file that its owner made read-only stays as it is, and so does a link to one that is away', () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  writeFileSync(join(cwd, 'final.md'), 'final', { mode: 0o444 })
  // On Unix, moving another file over this one needs rights to the folder only, so the file's mode
  // alone would not prevent it.
  expect(() => writeText(join(cwd, 'final.md'), 'new', cwd)).toThrow('read-only')
  symlinkSync('/mnt/away/notes.md', join(cwd, 'notes.md'))
  expect(() => writeText(join(cwd, 'notes.md'), 'new', cwd)).toThrow('is a link')
})

test.skipIf(process.platform === 'win32')('a pipe is no file, and holds nobody up', async () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  // To open a pipe for reading waits until somebody writes to it, so the tools have to look at
  // what it is before they open it.
  execFileSync('mkfifo', [join(cwd, 'pipe')])
  const context = contextOf(cwd)
  const path = 'pipe'
  await expect(editTool.run({ path, old_text: 'a', new_text: 'b' }, context)).rejects.toThrow('regular file')
  await expect(writeFileTool.run({ path, content: 'b' }, context)).rejects.toThrow('regular file')
  await expect(readFileTool.run({ path }, context)).rejects.toThrow('regular file')
})

test('a file that the agent knows in part only is not replaced, unless its user agrees to that', async () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const path = 'long.txt'
  const lines = Array.from({ length: 5000 }, (_, index) => `line ${index}`).join('\n')
  const read = (context: ToolContext, offset = 1) => readFileTool.run({ path, offset }, context)
  const edit = (context: ToolContext) =>
    editTool.run({ path, old_text: 'line 4999', new_text: 'last' }, context)
  const write = (context: ToolContext) => writeFileTool.run({ path, content: 'short' }, context)
  // The first entry says whether the write is allowed after the steps that follow. Reads from 1,
  // 2001 and 4001 cover all 5000 lines together, in whatever order; a read of the beginning or the
  // end alone does not, nor does an edit of the last line fill the gap.
  for (const [isFree, ...steps] of [
    [false],
    [false, read],
    [false, read, edit],
    [false, (context: ToolContext) => read(context, 4001)],
    [
      true,
      (context: ToolContext) => read(context, 4001),
      read,
      (context: ToolContext) => read(context, 2001),
    ],
  ] as const) {
    // Each round starts with the full file and a new context, so that no reading counts for the
    // next.
    writeFileSync(join(cwd, path), lines)
    const context = contextOf(cwd)
    for (const step of steps) await step(context)
    if (isFree) await write(context)
    else await expect(write(context)).rejects.toThrow('Read the file to its end first')
  }
  writeFileSync(join(cwd, path), lines)
  await write({ ...contextOf(cwd), isConfirmed: true })
  expect(readFileSync(join(cwd, path), 'utf8')).toBe('short')
})

test('what somebody else wrote into a file is not replaced unseen', async () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const context = contextOf(cwd)
  const path = 'notes.md'
  const write = (content: string) => writeFileTool.run({ path, content }, context)
  await write('one\ntwo')
  // Allowed without a read, as the session knows what it wrote itself.
  await write('one\ntwo\nthree')
  writeFileSync(join(cwd, path), 'one\ntwo\nthree\nby hand')
  const edited = [
    await editTool.run({ path, old_text: 'one', new_text: 'first' }, context),
    await editTool.run({ path, old_text: 'three', new_text: 'third' }, context),
  ]
  // The first edit goes through and tells of the foreign change; the second does not tell of it
  // again. Being told is not the same as having read it, so the whole write below is still
  // refused.
  expect(edited).toEqual([expect.stringContaining('Something else in it has changed'), `Changed ${path}`])
  await expect(write('first\nsecond')).rejects.toThrow('Read it again')
  expect(await readFileTool.run({ path }, context)).toBe('first\ntwo\nthird\nby hand')
  await write('first\nsecond\nby hand')
  // Also not while the user looks at what would be replaced.
  const [other, args] = [contextOf(cwd), { path, content: 'new' }]
  // A new context has not seen the file, so the preview notes its present state as the one the
  // user looks at.
  await writeFileTool.preview!(args, other.session)
  // The text is the same as before, yet it counts as a change that the file was written at all.
  writeFileSync(join(cwd, path), 'first\nsecond\nby hand')
  await expect(writeFileTool.run(args, other)).rejects.toThrow('Read it again')
  // A second preview does not renew the note, or it would let the foreign change pass unseen.
  expect(() => writeFileTool.preview!(args, other.session)).toThrow('Read it again')
  expect(readFileSync(join(cwd, path), 'utf8')).toBe('first\nsecond\nby hand')
})
