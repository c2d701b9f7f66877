/*
 * Sends a deletion or a switch to the desktop side for the window's workspace, then has the skills
 * reloaded. Both functions read the workspace and the place from the store when they are called,
 * so they use the current values without making the component render again when those change. If
 * the desktop call fails, the user is told and the promise does not reject for it.
 */
import { i18n } from '@lumet/shared/i18n/setup'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { useStore } from 'jotai'
import { toast } from 'sonner'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { skillsPlaceAtom } from '@/navigation/shown-folder'
import { sayWhyNot } from '@/operations/say-why-not'

/** Deletes and switches skills, and shows the list as it then is. */
export function useSkillChanges() {
  const store = useStore()
  const { reloadSkills } = useAppShellContext()

  /** True once it is gone. */
  async function deleteSkill({ slug, metadata }: LoadedSkill): Promise<boolean> {
    const workspaceId = store.get(windowWorkspaceIdAtom)
    // Without a workspace nothing is sent, told or reloaded, and false keeps the caller from
    // acting as if the skill were gone.
    if (!workspaceId) return false
    try {
      await window.desktopApi.deleteSkill(workspaceId, slug, ...store.get(skillsPlaceAtom))
      toast.success(i18n.t('toast.deletedSkill', { name: metadata.name }))
      return true
    } catch (error) {
      sayWhyNot(error, 'toast.failedToDeleteSkill')
      return false
    } finally {
      // Whoever then opens the list is led to what is still there.
      await reloadSkills?.()
    }
  }

  async function setSkillEnabled(skill: LoadedSkill, isEnabled: boolean): Promise<void> {
    const workspaceId = store.get(windowWorkspaceIdAtom)
    if (!workspaceId) return
    // There are two scopes only: a skill at project level is switched for the project, one at user
    // level globally.
    const scope = skill.providerLevel === 'project' ? 'project' : 'global'
    try {
      await window.desktopApi.setSkillEnabled(
        workspaceId,
        skill.slug,
        isEnabled,
        ...store.get(skillsPlaceAtom),
        scope,
      )
    } catch (error) {
      sayWhyNot(error, 'toast.failedToUpdateSkill')
    }
    // Also runs after a failure, so the list shows the state that really holds.
    await reloadSkills?.()
  }
  return { deleteSkill, setSkillEnabled }
}
