/*
 * Asks with the skill's name before deleting it; onDeleted runs only when deleteSkill answers
 * true, which is after the reload of the list, and not after a failure.
 */
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { useDeletionQuestion, type Deletion } from '@/components/entity-list/use-deletion-question'
import { useSkillChanges } from './use-skill-changes'

export function useSkillDeletion(onDeleted?: () => void): Deletion<LoadedSkill> {
  const { deleteSkill } = useSkillChanges()
  return useDeletionQuestion(
    'skillsList.deleteQuestion',
    ({ metadata }) => metadata.name,
    (skill) => void deleteSkill(skill).then((isGone) => isGone && onDeleted?.()),
  )
}
