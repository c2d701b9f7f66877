/*
 * Files what the focused session's agent engine has announced in a shared map, under a key made
 * from workspace, folder and connection. Small atoms each read one field of that session, a
 * derived atom joins commands and skills into a snapshot, and the hook's effect stores the
 * snapshot whenever it or a part of the key changes. The hook returns nothing; readers go to the
 * map's atom.
 */
import { resolveEffectiveConnectionSlug } from '@lumet/shared/config/connections/connection-choice'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { providerSkillsFromAvailableCommands } from '@lumet/shared/skills/provider-skills'
import { atom, useAtomValue, useSetAtom } from 'jotai'
import { useEffect } from 'react'
import { sessionAtomFamily } from '@/atoms/sessions'
import { llmConnectionsAtom, workspaceDefaultLlmConnectionAtom } from '@/atoms/window-state'
import type { OrvanCapabilitySnapshot } from '@/atoms/shell-types'
import { engineOffersAtom, getOrvanCapabilityCacheKey } from '@/atoms/orvan-capability-cache'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'

/** One field of the shown session: what streams into the others redraws nothing. */
const readShown = <Field extends keyof Session>(field: Field) =>
  atom((get): Session[Field] | undefined => {
    const sessionId = get(focusedSessionIdAtom)
    return sessionId ? get(sessionAtomFamily(sessionId))?.[field] : undefined
  })

const commandsAtom = readShown('availableCommands')
const skillsAtom = readShown('availableSkills')
const skillDetailsAtom = readShown('availableSkillDetails')
const folderAtom = readShown('workingDirectory')
const connectionAtom = readShown('llmConnection')

const offerAtom = atom((get): OrvanCapabilitySnapshot | null => {
  const [availableCommands, availableSkills] = [get(commandsAtom) ?? [], get(skillsAtom)]
  const availableSkillDetails = get(skillDetailsAtom)
  // Null stands for a session that has announced nothing, so the effect below skips it and an
  // entry stored earlier under the same key is kept.
  if (!availableCommands.length && !availableSkills?.length && !availableSkillDetails?.length) return null
  const offered = { availableCommands, availableSkills, availableSkillDetails }
  return { ...offered, skills: providerSkillsFromAvailableCommands(offered) }
})

const connectionSlugAtom = atom((get) =>
  resolveEffectiveConnectionSlug(
    get(connectionAtom),
    get(workspaceDefaultLlmConnectionAtom),
    get(llmConnectionsAtom),
  ),
)

/** Remembers what the agent engine offers where, so that a new chat in the same place need not start one to ask. */
export function useEngineOffers(workspaceId: string | null): void {
  const offer = useAtomValue(offerAtom)
  const folder = useAtomValue(folderAtom)
  const connectionSlug = useAtomValue(connectionSlugAtom)
  const setOffers = useSetAtom(engineOffersAtom)
  useEffect(() => {
    const key = getOrvanCapabilityCacheKey(workspaceId, folder, connectionSlug)
    // The copy gives the atom a new identity, without which its readers would not be told. The
    // updater form spares the effect from reading the map, which as a dependency would make it run
    // again after its own write.
    if (offer && key) setOffers((all) => new Map(all).set(key, offer))
  }, [workspaceId, folder, connectionSlug, offer, setOffers])
}
