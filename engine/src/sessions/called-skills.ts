import { dirname } from 'node:path'
import { getGlobalSkillsDirs } from '@lumet/shared/skills/skill-folders'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { findMentionedSkills, type listSkills } from '../skills'
import { textOfRecord, type Transcript } from './transcript'

const SUBTYPE = 'called_skill'

/** The user's own go only when the user removes them, and then say nothing more. */
const isOfProject = ({ source, path }: LoadedSkill) =>
  source === 'project' && !getGlobalSkillsDirs().includes(dirname(path))

/**
 * What the user has called holds for the conversation, also when its file goes with another branch of the project. Notes
 * the project's skills that are called, and gives those that are there no more.
 */
export function keepCalledSkills(
  transcript: Transcript,
  installed: ReturnType<typeof listSkills>,
  disabled: string[],
): LoadedSkill[] {
  const { records } = transcript
  const noted = new Map<string, LoadedSkill>()
  for (const { subtype, systemPayload } of records) {
    const skill = systemPayload?.skill as LoadedSkill
    if (subtype === SUBTYPE) noted.set(skill.slug, skill)
  }
  const said = records.flatMap((record) => (record.type === 'user' ? textOfRecord(record) : [])).join('\n')
  const enabled = installed.filter((skill) => skill.enabled && isOfProject(skill))
  for (const skill of findMentionedSkills(said, enabled)) {
    if (noted.get(skill.slug)?.content !== skill.content)
      transcript.append({ type: 'system', subtype: SUBTYPE, systemPayload: { skill } })
  }
  const silent = [...disabled, ...installed.map(({ slug }) => slug)]
  return [...noted.values()].filter(({ slug }) => !silent.includes(slug))
}
