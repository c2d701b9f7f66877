/*
 * Runs installing, listing, switching and deleting of skills on real folders, with a local HTTP
 * server as the source of downloads. The tests share one working folder and the user's config
 * folder, so what one leaves there the next can see. Some expect an empty list, which is why
 * skills installed or written earlier are deleted again within their own test. The test of called
 * skills works on a transcript in memory and hands over its skills itself.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { SKILL_MARKETPLACE_DEFINITIONS } from '@lumet/shared/skills/skill-market'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { installSkill } from './install-skill'
import { keepCalledSkills } from './sessions/called-skills'
import { openMemoryTranscript } from './sessions/transcript'
import { deleteSkill, describeSkills, findMentionedSkills, listSkills, setSkillEnabled } from './skills'

let server: Server
let address: string
const cwd = mkdtempSync(join(homedir(), 'work-'))

beforeAll(async () => {
  const files: Record<string, string> = {
    '/pdf.md': '---\nname: PDF tools\ndescription: Reads PDFs\n---\nUse pdftotext.\n',
    '/page.md': '<html>Not a skill</html>',
  }
  server = createServer((request, response) => {
    const file = files[request.url ?? '']
    response.writeHead(file ? 200 : 404).end(file)
  })
  // Port 0 lets the system choose a free one, so the address can be put together only once the
  // server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => server.close())

test('a skill is installed from its address, mentioned by name, switched off and deleted', async () => {
  const skill = { slug: 'pdf-tools', scope: 'global' }
  expect(await installSkill(cwd, { ...skill, sourceUrl: `${address}/pdf.md` })).toMatchObject({
    installed: true,
  })
  const mentioned = (text: string) =>
    findMentionedSkills(text, listSkills(cwd)).map(({ content }) => content.trim())
  expect(mentioned('Please use @pdf-tools.')).toEqual(['Use pdftotext.'])
  // A slash counts at the start of a line, not just of the text, and a name may have a prefix with
  // a colon before it.
  for (const text of ['/pdf-tools read it', 'Read\n/pdf-tools', '@My shop:pdf-tools, please']) {
    expect(mentioned(text), text).toEqual(['Use pdftotext.'])
  }
  // None of these may match: the sign follows a word, the name is only the beginning of the slug,
  // or the slug goes on with .org or /help. A full stop that ends the sentence, as above, does no
  // harm.
  expect(mentioned('Write to me@pdf-tools, @pdf or @pdf-tools.org, see /pdf-tools/help')).toEqual([])

  setSkillEnabled(cwd, { ...skill, enabled: false })
  expect(describeSkills(cwd).availableSkillDetails).toMatchObject([
    { name: 'pdf-tools', level: 'user', modelInvocable: false },
  ])
  setSkillEnabled(cwd, { ...skill, enabled: true })

  const isEnabledIn = (workspace: string) => {
    vi.stubEnv('LUMET_WORKSPACE_PATH', workspace)
    return listSkills(cwd).map(({ enabled }) => enabled)
  }
  // The stubbed workspace stays set after the helper returns. So the next call of setSkillEnabled
  // writes to the list of /sales, and /shop still has the skill switched on.
  expect(isEnabledIn('/sales')).toEqual([true])
  setSkillEnabled(cwd, { ...skill, enabled: false })
  expect([isEnabledIn('/shop'), isEnabledIn('/sales')]).toEqual([[true], [false]])
  vi.unstubAllEnvs()
  expect(deleteSkill(cwd, skill)).toEqual({ slug: 'pdf-tools', deleted: true })
  expect(listSkills(cwd)).toEqual([])
})

// The apostrophe and the space would fail the pattern in readSlug. Switching and deleting compare
// the slug with those of the listed skills instead, so such a folder can still be found.
test('a skill whose folder has a name of its user’s own is switched off and deleted, too', () => {
  const slug = "Anna's report"
  const folder = join(getOrvanConfigDir(), 'skills', slug)
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'SKILL.md'), '---\nname: Report\ndescription: d\n---\n')
  expect(setSkillEnabled(cwd, { slug, enabled: false })).toMatchObject({ enabled: false })
  // No listed skill has this slug, so deleteSkill returns before it removes anything: the path it
  // removes is that of a skill it found, not one built from the slug.
  expect(deleteSkill(cwd, { slug: '..' })).toMatchObject({ deleted: false })
  expect(deleteSkill(cwd, { slug })).toEqual({ slug, deleted: true })
})

test('a skill of the user’s stays when the one that a project has by the same name is to be deleted', () => {
  const project = mkdtempSync(join(homedir(), 'project-'))
  for (const folder of [getOrvanConfigDir(), join(project, '.orvan')]) {
    mkdirSync(join(folder, 'skills', 'report'), { recursive: true })
    writeFileSync(join(folder, 'skills', 'report', 'SKILL.md'), '---\nname: Report\ndescription: d\n---\n')
  }
  // Without a scope, deleteSkill looks up the user's skill, but the list for this project shows
  // the project's one. The two paths differ, so neither is deleted.
  expect(deleteSkill(project, { slug: 'report' })).toMatchObject({ deleted: false })
  // In the home folder, the user's own are the project's.
  expect(deleteSkill(homedir(), { slug: 'report' })).toMatchObject({ deleted: true })
})

test('what a project’s skill said stays in the conversation that called it, also when the skill goes', () => {
  const transcript = openMemoryTranscript('s')
  const skill = { slug: 'report', path: '/p', source: 'project', enabled: true } as const
  const report = (content: string) => ({ ...skill, content, metadata: { name: 'R', description: 'd' } })
  let disabled: string[] = []
  // Each call adds a user message and then returns the contents that are kept for skills no longer
  // at hand. It reads the disabled list anew, so assigning to that variable changes what later
  // calls return.
  const say = (text: string, ...installed: Parameters<typeof keepCalledSkills>[1]) => {
    transcript.append({ type: 'user', message: { parts: [{ text }] } })
    return keepCalledSkills(transcript, installed, disabled).map(({ content }) => content)
  }
  expect(say('Hello', report('Old'))).toEqual([])
  expect(say('Do @report', report('Old'))).toEqual([])
  expect(say('Again', report('New'))).toEqual([])
  // Switched off, it is to say nothing.
  disabled = ['report']
  // Both ways of being switched off are tried: a skill that is installed but not enabled, and one
  // that is gone while its slug is in the disabled list.
  expect([say('On', { ...report('New'), enabled: false }), say('On')]).toEqual([[], []])
  disabled = []
  expect(say('And on')).toEqual(['New'])
  // The user has removed these.
  const path = join(getOrvanConfigDir(), 'skills/wrong')
  const own = { ...report('Wrong'), slug: 'wrong', path }
  // Both are mentioned while installed and missing in the next call. Unlike the project's report,
  // neither leaves its text behind.
  say('@wrong @rash', own, { ...own, slug: 'rash', path: '/w', source: 'workspace' })
  expect(say('And on')).toEqual(['New'])
})

// The three fail at different points: a page that downloads well but has no skill header, an
// address that answers 404, and a bad name whose file would be fine.
test.each([
  ['page', '/page.md', 'no name or no description'],
  ['gone', '/gone.md', '404'],
  ['../evil', '/pdf.md', 'Not a skill name'],
])('the skill %s from %s is refused and leaves nothing behind', async (slug, path, reason) => {
  await expect(installSkill(cwd, { slug, sourceUrl: address + path })).rejects.toThrow(reason)
  expect(listSkills(cwd)).toEqual([])
})

// The download itself is valid, so the refusal comes from what the folder already holds, and the
// draft must be unchanged afterwards.
test('a skill that is not finished yet is replaced by none of the market', async () => {
  const draft = join(getOrvanConfigDir(), 'skills', 'draft')
  mkdirSync(draft, { recursive: true })
  writeFileSync(join(draft, 'SKILL.md'), 'Not finished')
  const skill = { slug: 'draft', sourceUrl: `${address}/pdf.md` }
  await expect(installSkill(cwd, skill)).rejects.toThrow(`${draft} holds something else`)
  expect(readFileSync(join(draft, 'SKILL.md'), 'utf8')).toBe('Not finished')
})

test('the skills of the app are listed and stay; the market installs its own', async () => {
  // With this set, listSkills also reads the shipped skills under resources. It is deleted in the
  // finally block, even after a failure, or later calls in this process would list them too.
  process.env.LUMET_RESOURCES_BASE = join(import.meta.dirname, '../..')
  try {
    // Shipped skills come before installed ones in the list, so the first entry is one of the
    // app's.
    const shipped = listSkills(cwd)[0]!
    expect(describeSkills(cwd).availableSkillDetails[0]).toMatchObject({
      name: shipped.slug,
      level: 'bundled',
    })
    expect(deleteSkill(cwd, { slug: shipped.slug })).toMatchObject({ deleted: false })
    expect(existsSync(shipped.path)).toBe(true)

    for (const { slug, sourceUrl } of SKILL_MARKETPLACE_DEFINITIONS) {
      expect(await installSkill(cwd, { slug, sourceUrl })).toMatchObject({ slug, installed: true })
      expect(deleteSkill(cwd, { slug })).toEqual({ slug, deleted: true })
    }
    // The slug is a valid name here, so it is the source that must be refused: its path climbs out
    // of the market's folder to a skill that does exist beside it.
    const outside = { slug: 'evil', sourceUrl: `skill-market:../skills/${shipped.slug}` }
    await expect(installSkill(cwd, outside)).rejects.toThrow('Not a skill name')
  } finally {
    delete process.env.LUMET_RESOURCES_BASE
  }
})
