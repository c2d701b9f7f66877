import { mkdtempSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { SessionDraft } from './draft-types'
import {
  deleteSessionDraft,
  getAllSessionDrafts,
  getSessionDraft,
  loadDraftsData,
  removeUnusedDraftFiles,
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
  deleteSessionDraft('s2')
  expect(getAllSessionDrafts()).toEqual({})
  expect(getSessionDraft('s1')).toBeNull()
})

test('what was pasted is written once, and goes at the start when no draft has it any more', () => {
  const content = { type: 'image' as const, mimeType: 'image/png', size: 3, base64: 'AAAA' }
  const pasted = { path: 'shot.png', name: 'shot.png', content }
  const stored = setSessionDraft('s1', { text: 'a', attachments: [pasted] })
  setSessionDraft('s1', { text: 'ab', attachments: stored })
  setSessionDraft('s2', { text: 'other' })
  expect(readFileSync(join(folder, 'drafts.json'), 'utf8')).not.toContain('AAAA')
  removeUnusedDraftFiles()
  expect(loadDraftsData().s1).toEqual({ text: 'ab', attachments: stored })
  expect(getSessionDraft('s1')).toEqual({ text: 'ab', attachments: [pasted] })
  deleteSessionDraft('s1')
  removeUnusedDraftFiles()
  expect(readdirSync(join(folder, 'draft-files'))).toEqual([])
})

test('what was pasted is found again once the home folder has moved', () => {
  const content = { type: 'text' as const, mimeType: 'text/plain', size: 1, text: 'a' }
  const pasted = { path: 'note.txt', name: 'note.txt', content }
  setSessionDraft('s1', { text: '', attachments: [pasted] })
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
  setSessionDraft('s2', { text: 'new' })
  expect(getAllSessionDrafts()).toEqual({ s2: { text: 'new' } })
  expect(readdirSync(folder).sort()).toEqual(['drafts.json', 'drafts.json.damaged'])
})
