import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { findMentionedSkills, type listSkills } from '../skills'
import { textOfRecord, type Transcript } from './transcript'

const SUBTYPE = 'called_skill'

/**
 * What the user has called holds for the conversation, also when its file goes, as with another branch of the project.
 * Notes the skills that are called, and gives those that are there no more.
 */
export function keepCalledSkills(
  transcript: Transcript,
  installed: ReturnType<typeof listSkills>,
): LoadedSkill[] {
  const { records } = transcript
  const noted = new Map<string, LoadedSkill>()
  for (const { subtype, systemPayload } of records) {
    const skill = systemPayload?.skill as LoadedSkill
    if (subtype === SUBTYPE) noted.set(skill.slug, skill)
  }
  const said = records.flatMap((record) => (record.type === 'user' ? textOfRecord(record) : [])).join('\n')
  const enabled = installed.filter((skill) => skill.enabled)
  for (const skill of findMentionedSkills(said, enabled)) {
    if (noted.get(skill.slug)?.content !== skill.content)
      transcript.append({ type: 'system', subtype: SUBTYPE, systemPayload: { skill } })
  }
  return [...noted.values()].filter(({ slug }) => !installed.some((skill) => skill.slug === slug))
}
