import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { getSkillIconPath, listSkillSlugs, loadSkillBySlug, skillExists } from './skill-folders'

test('a skill is taken from the nearest folder that has it', () => {
  const root = mkdtempSync(join(homedir(), 'workspace-'))
  const project = join(root, 'project')
  const write = (folder: string, text = `---\nname: ${folder}\ndescription: d\n---\n`) => {
    const path = join(root, folder, 'SKILL.md')
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
  write('project/.agents/skills/report')
  write('project/.orvan/skills/report')
  write('skills/report')
  write('skills/broken', 'nothing')
  mkdirSync(join(root, 'skills/empty'))
  writeFileSync(join(root, 'skills/report/icon.png'), '')

  const find = (slug: string, projectRoot?: string) => loadSkillBySlug(root, slug, projectRoot)?.metadata.name
  expect(find('report', project)).toBe('project/.orvan/skills/report')
  expect(find('report')).toBe('skills/report')
  expect([find('broken'), find('../skills/report')]).toEqual([undefined, undefined])
  expect(listSkillSlugs(root).sort()).toEqual(['broken', 'report'])
  expect([skillExists(root, 'empty'), skillExists(root, '../skills/report')]).toEqual([false, false])
  expect(getSkillIconPath(join(root, 'skills/report'))).toBe(join(root, 'skills/report/icon.png'))
})
