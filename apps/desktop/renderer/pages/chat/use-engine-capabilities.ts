/*
 * Lays the app shell's capability snapshot for a workspace, folder and connection over a session,
 * so that readers find commands and skills on the session itself. Without a snapshot the session
 * comes back as it was.
 */
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useMemo } from 'react'
import { useAppShellContext } from '@/contexts/app-shell-context'

/** The session with the commands and skills that the engine last offered where it works. */
export function useEngineCapabilities(
  session: Session | null,
  workingDirectory: string | undefined,
  connectionSlug: string | undefined,
): Session | null {
  const { activeWorkspaceId, getOrvanCapabilitySnapshot } = useAppShellContext()
  const snapshot = getOrvanCapabilitySnapshot?.(activeWorkspaceId, workingDirectory, connectionSlug)
  return useMemo(() => {
    if (!session || !snapshot) return session
    // An empty command list counts as no answer and leaves the session's own. An empty skill list
    // does replace it, since ?? falls back only on null and undefined.
    const offered = {
      availableCommands:
        snapshot.availableCommands.length > 0 ? snapshot.availableCommands : session.availableCommands,
      availableSkills: snapshot.availableSkills ?? session.availableSkills,
      availableSkillDetails: snapshot.availableSkillDetails ?? session.availableSkillDetails,
    }
    const names = Object.keys(offered) as (keyof typeof offered)[]
    // Compared by reference: when nothing differs the same object goes out, which spares readers a
    // needless change.
    return names.every((name) => offered[name] === session[name]) ? session : { ...session, ...offered }
  }, [session, snapshot])
}
