import {
  diffLines,
  diffWordsWithSpace,
  parsePatch,
  type StructuredPatch,
  type StructuredPatchHunk,
} from 'diff'

export interface DiffRow {
  kind: 'same' | 'added' | 'removed'
  /** Places in the old and the new lines of the diff; a line that was added has no old one. */
  oldIndex?: number
  newIndex?: number
  /** The numbers shown beside the line. */
  oldNumber?: number
  newNumber?: number
  /** The parts that differ from the line in its place on the other side. */
  changed?: [from: number, to: number][]
}

export interface DiffSection {
  rows: DiffRow[]
  /** Lines that are the same on both sides and far from any change. */
  isFolded?: boolean
  /** Of a ready diff: here begin the changes of this file. */
  fileName?: string
}

export interface Diff {
  oldText: string
  newText: string
  sections: DiffSection[]
  added: number
  removed: number
  /** Not so for a ready diff that doesn't say where its lines stand. */
  isNumbered: boolean
}

const CONTEXT_LINES = 3
/** Above this, lines are compared as a whole, so that a page never hangs on two strange files. */
const MAX_EDITS = 4000
const MAX_WORDS_LENGTH = 600

const countLines = (text: string) => text.split('\n').length - (text.endsWith('\n') || !text ? 1 : 0)

export function diffTexts(oldText: string, newText: string): Diff {
  const parts = diffLines(oldText, newText, { maxEditLength: MAX_EDITS, ignoreNewlineAtEof: true }) ?? [
    { value: oldText, removed: true, added: false },
    { value: newText, added: true, removed: false },
  ]
  const rows: DiffRow[] = []
  let [old, now] = [0, 0]
  for (const { value, added, removed } of parts) {
    for (let count = countLines(value); count > 0; count--) {
      const oldLine = added ? {} : { oldIndex: old++, oldNumber: old }
      const newLine = removed ? {} : { newIndex: now++, newNumber: now }
      rows.push({ kind: added ? 'added' : removed ? 'removed' : 'same', ...oldLine, ...newLine })
    }
  }
  return finishDiff(oldText, newText, foldUnchanged(rows))
}

/** A ready diff, which holds only the lines around changes. */
export function readUnifiedDiff(text: string): Diff {
  const oldLines: string[] = []
  const newLines: string[] = []
  const hunks = readHunks(text)
  const isNumbered = hunks.some(({ lines }) => lines.length > 0)
  const sections = (isNumbered ? hunks : [readBareHunk(text)]).map((hunk): DiffSection => {
    let [oldNumber, newNumber] = [hunk.oldStart, hunk.newStart]
    const rows = hunk.lines.flatMap((line): DiffRow[] => {
      if (line.startsWith('\\')) return []
      const content = line.slice(1)
      const isAdded = line.startsWith('+')
      const isRemoved = line.startsWith('-')
      const old = isAdded
        ? {}
        : { oldIndex: oldLines.push(content) - 1, ...(isNumbered && { oldNumber: oldNumber++ }) }
      const now = isRemoved
        ? {}
        : { newIndex: newLines.push(content) - 1, ...(isNumbered && { newNumber: newNumber++ }) }
      return [{ kind: isAdded ? 'added' : isRemoved ? 'removed' : 'same', ...old, ...now }]
    })
    return { rows, ...(hunk.fileName && { fileName: hunk.fileName }) }
  })
  return finishDiff(oldLines.join('\n'), newLines.join('\n'), sections)
}

type Hunk = Pick<StructuredPatchHunk, 'oldStart' | 'newStart' | 'lines'> & { fileName?: string }

/** Written by hand or by a model, a diff often lacks the lines with the numbers, or has wrong ones. */
function readHunks(text: string): Hunk[] {
  try {
    return parsePatch(text).flatMap((file) => {
      // A file that only got another name has none.
      const [first = { oldStart: 1, newStart: 1, lines: [] }, ...others] = file.hunks
      return [{ ...first, fileName: nameFile(file) }, ...others]
    })
  } catch {
    return []
  }
}

function readBareHunk(text: string): Hunk {
  const [, oldFileName, newFileName] = /^(?:(?:diff|index) .*\n)*--- (.+)\n\+\+\+ (.+)/.exec(text) ?? []
  const fileName = nameFile({ oldFileName, newFileName })
  return { oldStart: 1, newStart: 1, lines: readBareLines(text), fileName }
}

function nameFile({ oldFileName = '', newFileName = '' }: Partial<StructuredPatch>): string {
  const [before, after] = [oldFileName, newFileName].map((name) =>
    name === '/dev/null' ? '' : name.replace(/^[ab]\//, ''),
  )
  return before && after && before !== after ? `${before} → ${after}` : after || before || ''
}

function readBareLines(text: string): string[] {
  const lines = text.replace(/\n$/, '').split('\n')
  const first = lines.findIndex((line) => !/^(diff |index |--- |\+\+\+ )/.test(line))
  return first < 0 ? [] : lines.slice(first).map((line) => (/^[-+ \\]/.test(line) ? line : ` ${line}`))
}

function foldUnchanged(rows: DiffRow[]): DiffSection[] {
  const near = new Set<number>()
  rows.forEach((row, index) => {
    if (row.kind === 'same') return
    for (let i = index - CONTEXT_LINES; i <= index + CONTEXT_LINES; i++) near.add(i)
  })
  const sections: DiffSection[] = []
  rows.forEach((row, index) => {
    const isFolded = !near.has(index)
    const last = sections.at(-1)
    if (last && !!last.isFolded === isFolded) last.rows.push(row)
    else sections.push({ rows: [row], isFolded })
  })
  // Where little would be hidden, a fold only is in the way.
  return sections.map((section) => (section.rows.length < 4 ? { rows: section.rows } : section))
}

function finishDiff(oldText: string, newText: string, sections: DiffSection[]): Diff {
  const oldLines = oldText.split('\n')
  const newLines = newText.split('\n')
  for (const { rows } of sections) {
    for (const [removed, added] of pairChanges(rows)) {
      const before = oldLines[removed.oldIndex!] ?? ''
      const after = newLines[added.newIndex!] ?? ''
      if (before.length + after.length <= MAX_WORDS_LENGTH) markWords(removed, added, before, after)
    }
  }
  const count = (kind: DiffRow['kind']) =>
    sections.reduce((sum, { rows }) => sum + rows.filter((row) => row.kind === kind).length, 0)
  const isNumbered = sections.some(({ rows }) => rows.some((row) => row.oldNumber ?? row.newNumber))
  return { oldText, newText, sections, added: count('added'), removed: count('removed'), isNumbered }
}

/** Removed lines with the added ones that stand in their places. */
function pairChanges(rows: DiffRow[]): [removed: DiffRow, added: DiffRow][] {
  const pairs: [DiffRow, DiffRow][] = []
  for (let i = 0; i < rows.length; i++) {
    const start = i
    while (rows[i]?.kind === 'removed') i++
    const removed = rows.slice(start, i)
    for (let j = 0; j < removed.length && rows[i + j]?.kind === 'added'; j++) {
      pairs.push([removed[j]!, rows[i + j]!])
    }
  }
  return pairs
}

function markWords(removed: DiffRow, added: DiffRow, before: string, after: string) {
  const parts = diffWordsWithSpace(before, after)
  const same = parts.reduce((sum, part) => sum + (part.added || part.removed ? 0 : part.value.length), 0)
  // Lines with little in common would only be speckled.
  if (same * 3 < Math.max(before.length, after.length)) return
  let [old, now] = [0, 0]
  removed.changed = []
  added.changed = []
  for (const { value, added: isAdded, removed: isRemoved } of parts) {
    if (isRemoved) removed.changed.push([old, old + value.length])
    if (isAdded) added.changed.push([now, now + value.length])
    if (!isAdded) old += value.length
    if (!isRemoved) now += value.length
  }
}
