/*
 * Checks the drafts of unsent messages against real files, in a fresh folder for each test. The
 * cases cover which attachments are kept, whose draft a reader gets when several people write in
 * one chat, and how a message given back is joined to typed text. Others follow pasted contents,
 * which lie in files beside the drafts and are cleaned up separately, and what becomes of damaged
 * data.
 */
import { mkdtempSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { SessionDraft } from './draft-types'
import {
  deleteSessionDrafts,
  getAllSessionDrafts,
  getSessionDraft,
  loadDraftsData,
  moveSessionDrafts,
  removeUnusedDraftFiles,
  returnToDraft,
  setSessionDraft,
} from './session-drafts'

let folder: string

beforeEach(() => {
  folder = process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'drafts-'))
})

test('a draft keeps its text and its usable attachments, and goes when it is empty', () => {
  const onDisk = { path: 'C:\\a.txt', name: 'a.txt' }
  const content = { type: 'image' as const, mimeType: 'image/png', size: 3, base64: 'AAAA' }
  const pasted = { path: 'shot.png', name: 'shot.png', content }
  // The third is neither absolute nor has content. The fourth has content of an unknown type,
  // which is dropped, and then fails for the same reason.
  const attachments = [
    { ...onDisk, extra: 1 },
    pasted,
    { path: 'relative.txt', name: 'relative.txt' },
    { ...pasted, content: { ...content, type: 'movie' } },
  ]
  setSessionDraft('s1', { text: '', attachments } as SessionDraft)
  setSessionDraft('s2', { text: ' ', attachments: [] })
  expect(getAllSessionDrafts()).toEqual({
    s1: { text: '', attachments: [onDisk, pasted] },
    s2: { text: ' ' },
  })

  setSessionDraft('s1', { text: '' })
  deleteSessionDrafts('s2')
  expect(getAllSessionDrafts()).toEqual({})
  expect(getSessionDraft('s1')).toBeNull()
})

test('everybody finds what they wrote in a chat, and nobody what a colleague did', () => {
  // As an earlier version left them, which had one for each chat.
  const drafts = {
    s1: { text: 'Of ana', writer: 'ana' },
    s2: { text: 'Given back', writer: 'anybody' },
    s3: { text: 'Unsigned' },
  }
  writeFileSync(join(folder, 'drafts.json'), JSON.stringify({ drafts }))
  // Finds no draft of bo's and no unsigned one, so it is added beside ana's instead of replacing
  // it.
  setSessionDraft('s1', { text: 'Of bo' }, 'bo')
  const shared = { s2: { text: 'Given back' }, s3: { text: 'Unsigned' } }
  expect(getAllSessionDrafts('ana')).toEqual({ s1: { text: 'Of ana' }, ...shared })
  expect(getAllSessionDrafts('bo')).toEqual({ s1: { text: 'Of bo' }, ...shared })
  setSessionDraft('s1', { text: 'Of an earlier version', writer: 'dee' } as SessionDraft)
  expect(getAllSessionDrafts('cy')).toEqual(shared)

  // Writing on an unsigned draft makes it ana's, which is why bo no longer sees s2 below.
  setSessionDraft('s2', { text: 'Given back, and on' }, 'ana')
  setSessionDraft('s1', { text: '' }, 'bo')
  moveSessionDrafts([['s1', 's4']])
  expect(getAllSessionDrafts('ana')).toMatchObject({
    s2: { text: 'Given back, and on' },
    s4: { text: 'Of ana' },
  })
  expect(getAllSessionDrafts('bo')).toEqual({ s3: shared.s3 })
})

test('what comes back while its writer is away outlives what their page saves before it hears of that', () => {
  setSessionDraft('s1', { text: 'Typed' }, 'ana')
  returnToDraft('s1', { text: 'Said' }, 'ana')
  expect(getSessionDraft('s1', 'bo')).toBeNull()
  // Replaces only the typed draft; the returned one waits apart until ana's next read joins it
  // behind.
  setSessionDraft('s1', { text: 'Typed on' }, 'ana')
  expect(getSessionDraft('s1', 'ana')).toEqual({ text: 'Typed on\n\nSaid' })
  setSessionDraft('s1', { text: '' }, 'ana')
  expect(getSessionDraft('s1', 'ana')).toBeNull()
  returnToDraft('s1', { text: 'Said' }, 'ana')
  setSessionDraft('s2', { text: 'Typed' }, 'ana')
  // Ana already has a typed draft under s2, yet the returned one moves too, since only typed ones
  // give way.
  moveSessionDrafts([['s1', 's2']])
  expect(getSessionDraft('s2', 'ana')).toEqual({ text: 'Typed\n\nSaid' })
})

test('what was pasted is written once, and goes at the start when no draft has it any more', () => {
  const content = { type: 'image' as const, mimeType: 'image/png', size: 3, base64: 'AAAA' }
  const pasted = { path: 'shot.png', name: 'shot.png', content }
  const stored = setSessionDraft('s1', { text: 'a', attachments: [pasted] })
  // The stored form carries a path and no content, so nothing is put aside again.
  setSessionDraft('s1', { text: 'ab', attachments: stored })
  setSessionDraft('s2', { text: 'other' })
  expect(readFileSync(join(folder, 'drafts.json'), 'utf8')).not.toContain('AAAA')
  removeUnusedDraftFiles()
  expect(loadDraftsData().s1).toEqual({ text: 'ab', attachments: stored })
  expect(getSessionDraft('s1')).toEqual({ text: 'ab', attachments: [pasted] })
  deleteSessionDrafts('s1')
  removeUnusedDraftFiles()
  expect(readdirSync(join(folder, 'draft-files'))).toEqual([])
})

test('what was pasted is found again once the home folder has moved', () => {
  const content = { type: 'text' as const, mimeType: 'text/plain', size: 1, text: 'a' }
  const pasted = { path: 'note.txt', name: 'note.txt', content }
  setSessionDraft('s1', { text: '', attachments: [pasted] })
  // The stored path still names the old folder; only the file name in it is used, looked up in the
  // current one.
  process.env.LUMET_CONFIG_DIR = `${folder}-moved`
  renameSync(folder, `${folder}-moved`)
  expect(getSessionDraft('s1')).toEqual({ text: '', attachments: [pasted] })
})

test('what is wrong in the file costs no other draft, and a damaged file is kept', () => {
  const path = join(folder, 'drafts.json')
  writeFileSync(
    path,
    JSON.stringify({ drafts: { bad: { text: 1 }, good: { text: 'x', attachments: 'none' } } }),
  )
  expect(getAllSessionDrafts()).toEqual({ good: { text: 'x' } })

  writeFileSync(path, '{"drafts": {"s1": {"te')
  // The unreadable file counts as empty here, so the save goes through, and the old one is kept
  // under another name.
  setSessionDraft('s2', { text: 'new' })
  expect(getAllSessionDrafts()).toEqual({ s2: { text: 'new' } })
  // The whole list also shows that no lock or temporary file stays behind.
  expect(readdirSync(folder).sort()).toEqual(['drafts.json', 'drafts.json.damaged'])
})
