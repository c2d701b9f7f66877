/*
 * Builds workspaces in temporary folders below the home folder and loads skills from them through
 * the real file system. The first test covers which folder wins, which unreadable files are
 * reported and which slugs are refused. The second covers texts that plain YAML or UTF-8 reading
 * would get wrong.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { getOrvanConfigDir } from '../utils/orvan-config-dir'
import { onStorageProblem, type StorageProblem } from '../utils/storage-problems'
import { getSkillIconPath, listSkillSlugs, loadSkillBySlug, skillExists } from './skill-folders'

test('a skill is taken from the nearest folder that has it', () => {
  const root = mkdtempSync(join(homedir(), 'workspace-'))
  const project = join(root, 'project')
  // The default text names a skill after its folder, so the loaded name tells which copy won.
  const write = (folder: string, text = `---\nname: ${folder}\ndescription: d\n---\n`) => {
    const path = join(root, folder, 'SKILL.md')
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
  write('project/.agents/skills/report')
  write('project/.orvan/skills/report')
  write('skills/report')
  // A text without front matter is no skill, though its file exists.
  write('skills/broken', 'nothing')
  mkdirSync(join(root, 'skills/empty'))
  writeFileSync(join(root, 'skills/report/icon.png'), '')

  const find = (slug: string, projectRoot?: string) => loadSkillBySlug(root, slug, projectRoot)?.metadata.name
  expect(find('report', project)).toBe('project/.orvan/skills/report')
  expect(find('report')).toBe('skills/report')
  const problems: StorageProblem[] = []
  const stop = onStorageProblem((problem) => void problems.push(problem))
  // The broken skill is read twice, yet the list expected below holds it once. The slug with a
  // slash is refused before a file is touched, so it adds no problem.
  expect([find('broken'), find('broken'), find('../skills/report')]).toEqual(Array(3).fill(undefined))
  const ofUser = join(getOrvanConfigDir(), 'skills/draft/SKILL.md')
  // Both files are unreadable, but only the one in the app's own folder is reported; the other
  // place is shared with other programs.
  for (const path of [ofUser, join(homedir(), '.agents/skills/draft/SKILL.md')]) {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, 'nothing')
  }
  expect(find('draft')).toBeUndefined()
  const leftOut = [join(root, 'skills/broken/SKILL.md'), ofUser]
  expect(problems).toEqual(leftOut.map((path) => ({ kind: 'left-out', path })))
  stop()
  // "broken" is listed because its file exists, readable or not, while "empty" has no file at all.
  // Sorting makes the order of the folder listing irrelevant.
  expect(listSkillSlugs(root).sort()).toEqual(['broken', 'report'])
  expect([skillExists(root, 'empty'), skillExists(root, '../skills/report')]).toEqual([false, false])
  expect(getSkillIconPath(join(root, 'skills/report'))).toBe(join(root, 'skills/report/icon.png'))
})

test('a skill is found that was typed with a Chinese keyboard, without quotes, or kept by an older editor', () => {
  const root = mkdtempSync(join(homedir(), 'workspace-'))
  // In turn: wide colons, a description with further colons in it, and a name whose bytes are not
  // valid UTF-8. Writing the last as latin1 puts down one byte for each escape.
  const texts = [
    Buffer.from('---\nname：日报\ndescription： 每天\n---\n'),
    Buffer.from('---\nname: 日报\ndescription: Use it for: reports: all\nglobs: ["*.md"]\n---\n'),
    Buffer.from('---\nname: \xc8\xd5\xb1\xa8\ndescription: d\n---\n', 'latin1'),
  ]
  const names = texts.map((text, i) => {
    mkdirSync(join(root, `skills/${i}`), { recursive: true })
    writeFileSync(join(root, `skills/${i}/SKILL.md`), text)
    return loadSkillBySlug(root, String(i))?.metadata.name
  })
  expect(names).toEqual(['日报', '日报', '日报'])
})
