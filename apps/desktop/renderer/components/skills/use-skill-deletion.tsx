import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { useAtomValue } from 'jotai'
import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { useSkillChanges } from './use-skill-changes'

export interface SkillDeletion {
  askToDelete: (skill: LoadedSkill) => void
  /** To be drawn beside what asks. */
  question: ReactNode
}

/** With a skill goes the folder that somebody wrote, so the user is asked first. */
export function useSkillDeletion(onDeleted?: () => void): SkillDeletion {
  const { t } = useTranslation()
  const { deleteSkill } = useSkillChanges()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const [asked, setAsked] = useState<{ skill: LoadedSkill; workspaceId: string | null }>()
  const close = () => setAsked(undefined)
  return {
    askToDelete: (skill) => setAsked({ skill, workspaceId }),
    // The next workspace may have one of the same name.
    question: asked?.workspaceId === workspaceId && (
      <ConfirmDialog
        open
        question={t('skillsList.deleteQuestion', { name: asked.skill.metadata.name })}
        action={t('common.delete')}
        onCancel={close}
        onConfirm={() => {
          close()
          void deleteSkill(asked.skill).then((isGone) => isGone && onDeleted?.())
        }}
      />
    ),
  }
}
