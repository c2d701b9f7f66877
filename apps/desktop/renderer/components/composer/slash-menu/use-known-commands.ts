import { atom, useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { engineOffersAtom, getOrvanCapabilityCacheKey } from '@/atoms/orvan-capability-cache'
import { skillsAtom } from '@/atoms/page-cells'
import { sessionAtomFamily } from '@/atoms/sessions'
import type { OrvanCapabilitySnapshot } from '@/atoms/shell-types'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useChat } from '@/contexts/chat-context'
import { useChatModel } from '@/hooks/use-chat-model'
import { useSessionField } from '@/hooks/use-session-field'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'
import type { EngineCommands } from './use-engine-commands'

/** What the engine has said that it offers in this chat, or in another one that works in the same place. */
export function useKnownCommands(): EngineCommands {
  const { sessionId } = useChat()
  const commands = useSessionField(sessionId, 'availableCommands')
  const skills = useSessionField(sessionId, 'availableSkills')
  const folder = useSessionField(sessionId, 'workingDirectory')
  const { connectionSlug } = useChatModel(sessionId)
  const offer = useEngineOffer(folder, connectionSlug)
  const loadedSkills = useAtomValue(skillsAtom)
  return useMemo(() => {
    return {
      commands: offer?.availableCommands.length ? offer.availableCommands : (commands ?? []),
      // What was installed, removed or switched since the engine listed its own. One that is off says nothing when called.
      skills:
        loadedSkills.length > 0
          ? loadedSkills.filter(({ enabled }) => enabled !== false).map(({ slug }) => slug)
          : (offer?.availableSkills ?? skills ?? []),
    }
  }, [offer, commands, skills, loadedSkills])
}

const shownFolderAtom = atom((get) => {
  const sessionId = get(focusedSessionIdAtom)
  return sessionId ? get(sessionAtomFamily(sessionId))?.workingDirectory : undefined
})

function useEngineOffer(
  folder: string | undefined,
  connectionSlug: string | undefined,
): OrvanCapabilitySnapshot | undefined {
  const offers = useAtomValue(engineOffersAtom)
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const shownFolder = useAtomValue(shownFolderAtom)
  const read = (where?: string | null) =>
    offers.get(getOrvanCapabilityCacheKey(workspaceId, where, connectionSlug) ?? '')
  const exact = read(folder)
  if (exact) return exact
  // A chat that names no folder works where the shown one does.
  if (!folder?.trim()) return read(shownFolder)
  return folder.trim() === shownFolder?.trim() ? read(null) : undefined
}
