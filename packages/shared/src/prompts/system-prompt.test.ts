/*
 * Checks what the model is told: the list of project notes, the order of the system prompt's
 * parts, and the context that goes with each turn. Each test gets a fresh temporary folder, which
 * serves as project or workspace. Stored preferences and the cache of found files outlive a single
 * call, so the order of steps within a test matters.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { updatePreferences } from '../config/preferences/preferences'
import { PromptBuilder } from '../dadud/core/prompt-builder'
import { placeGuideBlock } from '../warehouse/guide-block'
import { getMiniDadudSystemPrompt } from './mini-prompt'
import { getProjectContextFilesPrompt, invalidateContextFileCache } from './project-context-files'
import { getSystemPrompt } from './system-prompt'
import { getDateTimeContext } from './turn-context'

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'prompts-'))))
// The environment belongs to the whole process, so an extra prompt left in it would reach the
// tests that follow.
afterEach(() => {
  rmSync(folder, { recursive: true })
  delete process.env.LUMET_EXTRA_SYSTEM_PROMPT
})

/**
 * The files are empty, which is enough to be listed: without the guide's marker, a file counts as
 * the project's own.
 */
const add = (...files: string[]) => {
  for (const file of files) {
    mkdirSync(dirname(join(folder, file)), { recursive: true })
    writeFileSync(join(folder, file), '')
  }
}
/**
 * Takes what follows "- " on each line. `match` gives null when there is none, hence the empty
 * list.
 */
const listed = () => getProjectContextFilesPrompt(folder).match(/(?<=^- ).*/gm) ?? []

test('the notes of a project are listed, the shallowest first', () => {
  add(
    'a/b/Agents.md',
    'docs/agents.md',
    'AGENTS.md',
    'node_modules/agents.md',
    'a/.git/agents.md',
    'a/agents.txt',
  )
  // Holds only what the app itself wrote for other agents.
  writeFileSync(join(folder, 'a/agents.md'), placeGuideBlock('', 'guide'))
  // The root comes first, then depth one, then depth two. `a/agents.md` is left out because
  // nothing remains of it without the guide block.
  const expected = ['AGENTS.md (root)', 'docs/agents.md', 'a/b/Agents.md']
  expect(listed()).toEqual(expected)

  add(...Array.from({ length: 40 }, (_, i) => `x/${i}/agents.md`))
  // The 40 new files don't show yet, since the list comes from the cache. Once that is cleared, 43
  // files are found and cut to 30.
  expect(listed()).toEqual(expected)
  invalidateContextFileCache(folder)
  expect(listed()).toHaveLength(30)
  expect(listed().slice(0, 2)).toEqual(expected.slice(0, 2))
})

test('the system prompt ends with what was added from outside', () => {
  add('agents.md')
  updatePreferences({ name: 'Ada' })
  process.env.LUMET_EXTRA_SYSTEM_PROMPT = 'Be brief.'
  const prompt = getSystemPrompt({
    workspaceRootPath: '/w/sales',
    workingDirectory: folder,
    debugMode: { enabled: true, logFilePath: '/log' },
  })
  const parts = [
    '"sales"',
    '\n## User Preferences',
    '- Name: Ada',
    '\n## Debug Mode',
    '\n- agents.md (root)',
    '\n\nBe brief.',
  ]
  // A part that is absent gives -1, which breaks the ascending order, or fails the check on the
  // first place if it is the first.
  const places = parts.map((part) => prompt.indexOf(part))
  expect(places).toEqual(places.toSorted((a, b) => a - b))
  expect(places[0]).toBeGreaterThan(0)
  expect(prompt.endsWith('\n\nBe brief.')).toBe(true)
  // The extra text is still set here, so equality also shows that the mini prompt leaves it out.
  expect(getSystemPrompt({ preset: 'mini', workspaceRootPath: '/w' })).toBe(getMiniDadudSystemPrompt('/w'))
})

test('each turn is told its time, state and folder', () => {
  expect(getDateTimeContext()).toMatch(/TIME: \w+day, \w+ \d+, \d{4} at \d\d:\d\d [AP]M \S+\*\*/)
  updatePreferences({ timezone: 'Asia/Tokyo' })
  expect(getDateTimeContext()).toMatch(/GMT\+9.* Asia\/Tokyo\.$/)
  // A zone passed in goes before the stored Asia/Tokyo, and so does the writer's zone when there
  // is no own one.
  expect(getDateTimeContext('America/Sao_Paulo')).toContain('GMT-3')
  expect(getDateTimeContext(undefined, 'America/Sao_Paulo')).toContain('GMT-3')
  // No valid zone name, yet a time must still come out: toLocaleString would throw on such a zone.
  updatePreferences({ timezone: 'where I live' })
  expect(getDateTimeContext()).toContain('TIME: ')

  const own = new PromptBuilder({ workspace: { rootPath: folder }, session: { id: 's1' } })
  const parts = [...own.buildContextParts({}, '<sources></sources>'), ...own.buildPlaceParts()]
  // The first part is the date and time, which opens with asterisks and not with a tag.
  expect(parts.map((part) => /^<\w+>/.exec(part)?.[0])).toEqual([
    undefined,
    '<session_state>',
    '<sources>',
    '<workspace_capabilities>',
    '<working_directory>',
  ])
  expect(parts[1]).toContain(join(folder, 'sessions/s1/plans'))
  expect(parts[4]).toContain("This is the session's root folder")

  own.setSession({ id: 's1', workingDirectory: '/code' })
  expect(own.getWorkingDirectoryContext()).toContain('<working_directory>/code</working_directory>')
  expect(new PromptBuilder({}).buildContextParts()).toHaveLength(2)
})
