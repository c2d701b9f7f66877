import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { useStore } from 'jotai'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { skillsPlaceAtom } from '@/navigation/shown-folder'

interface Detail {
  skill?: LoadedSkill
  error?: string
}

/** One skill as it is now. Neither skill nor error: it is loading. */
export function useSkillDetail(workspaceId: string, slug: string): Detail {
  const { t } = useTranslation()
  const store = useStore()
  const [detail, setDetail] = useState<Detail>({})
  useEffect(() => {
    let isShown = true
    const load = async () => {
      const skills = await window.desktopApi.getSkills(workspaceId, ...store.get(skillsPlaceAtom))
      const skill = skills.find((each) => each.slug === slug)
      if (!isShown) return
      // One that was deleted stays on show.
      setDetail((known) => (skill ? { skill } : known.skill ? known : { error: t('skillInfo.notFound') }))
    }
    setDetail({})
    // A page that was loaded again learns its workspace in a moment.
    if (!workspaceId) return
    load().catch((error: unknown) => {
      const reason = (error instanceof Error && error.message) || t('skillInfo.failedToLoad')
      if (isShown) setDetail({ error: reason })
    })
    // What is pushed lacks the engine's own skills.
    const undo = window.desktopApi.onSkillsChanged((id) => {
      if (id !== workspaceId) return
      load().catch((error: unknown) => console.error('[SkillInfoPage] Failed to reload the skill:', error))
    })
    return () => {
      isShown = false
      undo()
    }
  }, [workspaceId, slug, store, t])
  return detail
}
