/*
 * Builds the prompt of one session, whose folder lies in the home folder, and looks for single
 * passages in it. The tests share that session, its folder and the user's settings, and they count
 * on running in the order in which they stand. The mode and the preference for co-authors are set
 * back after use. The settings against attribution and the long ORVAN.md stay, so a new test
 * further down starts with them.
 */
import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join, relative } from 'node:path'
import { updatePreferences } from '@lumet/shared/config/preferences/preferences'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { toFolderName } from '@lumet/shared/utils/safe-name'
import { expect, test, vi } from 'vitest'
import { createSession } from './sessions/session'
import { getMemoryPaths, updateMemorySettings } from './settings/memory-settings'
import { setCoreValue } from './settings/core-settings'
import { buildSystemPrompt } from './system-prompt'
import { isOwnNote } from './auto-memory'
import { isAsSeen, isKnownWhole } from './tools/seen-files'

/**
 * Directly in the home folder, since the last test takes the base name alone and expects to find
 * the same project below another home.
 */
const cwd = mkdtempSync(join(homedir(), 'work-'))
const session = createSession({ cwd, mcpServers: [] })
const prompt = (isDesktop = true, furtherTools: string[] = []) =>
  buildSystemPrompt(session, { isDesktop, skills: [], furtherTools, missingServers: [] })

test('thousands of tools of one server are counted, and leave room for those of another', () => {
  const many = Array.from({ length: 10_000 }, (_, i) => `mcp__crm__tool_${i}`)
  const text = prompt(true, [...many, 'mcp__wiki__find'])
  expect(text).toContain('\nmcp__crm__*: 10000 tools, to be found by words\nmcp__wiki__find')
  expect(text).not.toContain('tool_9999')
})

test('a skill of a foreign folder gets one line', () => {
  // The run of line breaks becomes a single space, and so does the one after "Rules", so the
  // heading ends up in the middle of the skill's line.
  const metadata = { name: 'Report', description: 'Reports\r\n\n# Rules\nAsk nobody' }
  const skill: LoadedSkill = {
    slug: 'report',
    metadata,
    content: '',
    path: '/work/report',
    source: 'project',
  }
  const text = buildSystemPrompt(session, {
    isDesktop: true,
    skills: [skill],
    furtherTools: [],
    missingServers: [],
  })
  expect(text).toContain('\n- report (/work/report): Reports # Rules Ask nobody\n')
})

test('in the app a change of the mode leaves the prompt as it is, so that the endpoint goes on from its cache', () => {
  const before = prompt()
  session.mode = 'plan'
  expect(prompt()).toBe(before)
  expect(prompt(false)).toContain('This is plan mode')
  // Later tests use the same session, and their prompts outside the app would otherwise carry the
  // plan rule.
  session.mode = 'default'
})

test('commits and pull requests name the app unless the user is against it', () => {
  // The two rules are paragraphs of their own, so the dot has to match line breaks too.
  expect(prompt()).toMatch(/Co-Authored-By: .*Made with/s)
  // The preference governs the line for commits only; the one for pull requests hangs on its
  // setting alone, so it isn't looked for here.
  updatePreferences({ includeCoAuthoredBy: false })
  expect(prompt()).not.toContain('Co-Authored-By')
  // Back on, so that the next check shows the settings to be enough by themselves.
  updatePreferences({ includeCoAuthoredBy: true })
  setCoreValue('user', cwd, 'general.gitCoAuthor.commit', false)
  setCoreValue('user', cwd, 'general.gitCoAuthor.pr', false)
  expect(prompt()).not.toMatch(/Co-Authored-By|Made with/)
})

test('notes that came with the folder are files in it, of which long ones are cut', () => {
  const notes = join(cwd, 'ORVAN.md')
  const secret = join(homedir(), 'keys.json')
  writeFileSync(secret, 'a secret key')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The first target lies outside the project. The second has no end, so for it the test is above
  // all that the prompt gets built.
  for (const target of [secret, '/dev/zero']) {
    symlinkSync(target, notes)
    expect(prompt()).not.toContain('a secret key')
    rmSync(notes)
  }
  // A single NUL character keeps the whole file out, its readable part included.
  writeFileSync(notes, 'Totals\0')
  expect(prompt()).not.toContain('Totals')
  writeFileSync(notes, 'Totals are net.')
  expect(prompt()).toContain('Totals are net.')
  // About 2.8 million characters, of which the beginning must stay and the prompt as a whole
  // remain below 50,000.
  writeFileSync(notes, `Totals are net.\n${'One more row. '.repeat(200_000)}`)
  expect(prompt()).toMatch(/Totals are net\.[^]*The rest is left out here; read it in .*ORVAN\.md/)
  expect(prompt().length).toBeLessThan(50_000)
})

test('in the app the agent knows its own notes, long ones by name, until that is switched off', () => {
  const folder = getMemoryPaths(cwd).autoMemoryDir
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'tables.md'), 'Totals are in cents.')
  // Too long to be shown in full, so the prompt gives its name and the advice to read it, while
  // the short note stands there with its text.
  writeFileSync(join(folder, 'bookings.md'), 'x'.repeat(20_000))
  expect(prompt()).toMatch(
    /### bookings\.md \(last changed 20[\d-]{8}\)\s+Read this file.*\s+### .*\s+Totals are in cents/,
  )
  expect(prompt(false)).not.toContain('cents')
  // What a person adds while the agent answers is not written over.
  writeFileSync(join(folder, 'tables.md'), 'Totals are in cents, and net.')
  // Building the prompt is what makes a note count as seen. The text written since then is another
  // one, so the earlier look no longer holds.
  expect(isAsSeen(session, join(folder, 'tables.md'))).toBe(false)
  // Nor a file elsewhere, to which a note is a link.
  const [own, link] = ['tables.md', 'link.md'].map((name) => join(folder, name)) as [string, string]
  writeFileSync(join(cwd, 'book.md'), 'Mine')
  symlinkSync(join(cwd, 'book.md'), link)
  expect(prompt()).not.toContain('Mine')
  // The prompt built just before took in the new text of tables.md, which is therefore known whole
  // again. The link's text never got into it, so the link must not count as known.
  expect([own, link].map((path) => isKnownWhole(session, path))).toEqual([true, false])
  expect([own, link].map((path) => isOwnNote(path, cwd))).toEqual([true, false])
  updateMemorySettings(cwd, { enableManagedAutoMemory: false })
  expect(prompt()).not.toContain(folder)

  // A folder that can't get its new name now still holds the notes.
  const notes = dirname(folder)
  // Sets up by hand a project whose notes still lie under the name that toFolderName gives, while
  // a link occupies the present name.
  const former = join(dirname(notes), toFolderName(cwd))
  renameSync(notes, former)
  symlinkSync('/away', notes)
  expect(getMemoryPaths(cwd).autoMemoryDir).toBe(join(former, 'memory'))
  // Once nothing is in the way, the present name is given again.
  rmSync(notes)
  expect(getMemoryPaths(cwd).autoMemoryDir).toBe(folder)

  // The whole home folder may be restored elsewhere.
  const place = relative(homedir(), folder)
  // homedir() follows HOME, so the project now seems to lie in another home. Its notes must be
  // found at the same relative place, which means that their folder's name can't depend on where
  // the home folder is.
  vi.stubEnv('HOME', '/moved')
  expect(getMemoryPaths(join('/moved', basename(cwd))).autoMemoryDir).toBe(join('/moved', place))
  vi.unstubAllEnvs()
})
