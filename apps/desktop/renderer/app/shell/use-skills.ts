import { atom, useAtomValue, useSetAtom, useStore } from 'jotai'
import { useCallback, useEffect, useRef } from 'react'
import { skillsAtom } from '@/atoms/page-cells'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { llmConnectionsAtom } from '@/atoms/window-state'
import { reloadEntityIcons } from '@/hooks/use-entity-icon'
import { shouldLoadWorkspaceSkills } from '@/lib/skills-loading'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'
import { useNavigationState } from '@/navigation/navigation-context'

/** Where the shown session works. */
const activeFolderAtom = atom((get) => {
  const sessionId = get(focusedSessionIdAtom)
  return sessionId ? get(sessionMetaMapAtom).get(sessionId)?.workingDirectory : undefined
})

/** Keeps the skills of the workspace, as the agent has them where the shown session works. Gives what reads them anew. */
export function useSkills(workspaceId: string | null) {
  const store = useStore()
  const setSkills = useSetAtom(skillsAtom)
  const activeSessionWorkingDirectory = useAtomValue(activeFolderAtom)
  const shouldLoad = shouldLoadWorkspaceSkills({
    isSkillsNavigation: useNavigationState().navigator === 'skills',
    llmConnectionCount: useAtomValue(llmConnectionsAtom).length,
  })
  const lastRequest = useRef(0)

  const reloadSkills = useCallback(async () => {
    const request = ++lastRequest.current
    if (!workspaceId || !shouldLoad) return
    const sessionId = store.get(focusedSessionIdAtom) ?? undefined
    try {
      const loaded = await window.desktopApi.getSkills(workspaceId, activeSessionWorkingDirectory, sessionId)
      if (lastRequest.current === request) setSkills(loaded)
    } catch (error) {
      console.error('[Chat] Failed to load skills:', error)
    }
  }, [store, workspaceId, shouldLoad, activeSessionWorkingDirectory, setSkills])

  useEffect(() => setSkills([]), [workspaceId, setSkills])
  useEffect(() => void reloadSkills(), [reloadSkills])
  useEffect(
    () =>
      // What is pushed lacks the engine's own skills.
      window.desktopApi.onSkillsChanged((id) => {
        if (id !== workspaceId) return
        void reloadSkills()
        reloadEntityIcons('skill')
      }),
    [workspaceId, reloadSkills],
  )
  return reloadSkills
}
