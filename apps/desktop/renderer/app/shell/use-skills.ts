import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { useAtomValue, useSetAtom, useStore } from 'jotai'
import { useCallback, useEffect, useRef, useState } from 'react'
import { areSkillsLoadingAtom, skillsAtom } from '@/atoms/page-cells'
import { llmConnectionsAtom } from '@/atoms/window-state'
import { reloadEntityIcons } from '@/lib/icons/entity-icon-cache'
import { shouldLoadWorkspaceSkills } from '@/lib/skills-loading'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'
import { activeSessionWorkingDirectoryAtom } from '@/navigation/shown-folder'
import { shownListAtom } from '@/navigation/current-view'

const EMPTY_SKILLS: LoadedSkill[] = []

/**
 * Keeps the skills of the workspace, as the agent has them where the shown session works. Asking for them may start
 * an engine, so nobody asks who only looks around. Gives what reads them anew.
 */
export function useSkills(workspaceId: string | null) {
  const store = useStore()
  const setSkills = useSetAtom(skillsAtom)
  const folder = useAtomValue(activeSessionWorkingDirectoryAtom)
  const scope = JSON.stringify([workspaceId, folder])
  const isListShown = useAtomValue(shownListAtom).navigator === 'skills'
  const isUseful = shouldLoadWorkspaceSkills({
    isSkillsNavigation: isListShown,
    llmConnectionCount: useAtomValue(llmConnectionsAtom).length,
  })
  const isWriting = useIsWriting(scope)
  const read = useRef(new Map<string, LoadedSkill[]>())
  const lastRequest = useRef(0)

  const reloadSkills = useCallback(async () => {
    const request = ++lastRequest.current
    if (!workspaceId) return
    const sessionId = store.get(focusedSessionIdAtom) ?? undefined
    store.set(areSkillsLoadingAtom, true)
    try {
      const loaded = await window.desktopApi.getSkills(workspaceId, folder, sessionId)
      read.current.set(scope, loaded)
      if (lastRequest.current === request) setSkills(loaded)
    } catch (error) {
      console.error('[Chat] Failed to load skills:', error)
    } finally {
      if (lastRequest.current === request) store.set(areSkillsLoadingAtom, false)
    }
  }, [store, workspaceId, folder, scope, setSkills])

  // What changes in a workspace is told only to those who look at it.
  useEffect(() => () => read.current.clear(), [workspaceId])
  useEffect(() => {
    lastRequest.current++
    store.set(areSkillsLoadingAtom, false)
    setSkills(read.current.get(scope) ?? EMPTY_SKILLS)
  }, [scope, store, setSkills])
  const isNeeded = isUseful && (isListShown || isWriting)
  useEffect(() => {
    if (isNeeded && !read.current.has(scope)) void reloadSkills()
  }, [isNeeded, scope, reloadSkills])
  useEffect(() => {
    const readAnew = () => {
      read.current.clear()
      if (isNeeded) void reloadSkills()
    }
    const undos = [
      // What is pushed lacks the engine's own skills.
      window.desktopApi.onSkillsChanged((id) => {
        if (id !== workspaceId) return
        readAnew()
        reloadEntityIcons('skill')
      }),
      // Changes may have been missed, or the line was cut while they were read.
      window.desktopApi.onReconnected((isStale) => (isStale || !read.current.has(scope)) && readAnew()),
    ]
    return () => undos.forEach((undo) => undo())
  }, [workspaceId, scope, isNeeded, reloadSkills])
  return reloadSkills
}

/** Whoever writes in a chat may name a skill. Counts until the window shows another place. */
function useIsWriting(scope: string): boolean {
  const [writtenIn, setWrittenIn] = useState<string>()
  const isWriting = writtenIn === scope
  useEffect(() => {
    if (isWriting) return
    const onInput = ({ target }: Event) => {
      if (target instanceof Element && target.closest('[data-panel]')) setWrittenIn(scope)
    }
    document.addEventListener('input', onInput)
    return () => document.removeEventListener('input', onInput)
  }, [scope, isWriting])
  return isWriting
}
