import type { AvailableCommandsSnapshot } from '@lumet/shared/dadud/core/agent-types'
import { pushEvents } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

/** An empty snapshot says nothing new: an engine never has no commands. `source` is for the log. */
export function applyAvailableCommandsSnapshot(
  context: SessionContext,
  managed: ManagedSession,
  snapshot: AvailableCommandsSnapshot,
  source: string,
): void {
  const { availableCommands, availableSkills } = snapshot
  // Lists of chats bring them for each. What a skill tells the agent stands in its file.
  const availableSkillDetails = snapshot.availableSkillDetails?.map(({ body: _body, ...detail }) => detail)
  if (!availableCommands?.length && !availableSkills?.length) return
  Object.assign(managed, { availableCommands, availableSkills, availableSkillDetails })
  context.log.info('Available commands updated', {
    sessionId: managed.id,
    source,
    commands: availableCommands.map(({ name }) => name),
    skills: availableSkills,
  })
  pushEvents(context, managed, {
    type: 'available_commands_update',
    availableCommands,
    ...(availableSkills && { availableSkills }),
    ...(availableSkillDetails && { availableSkillDetails }),
  })
}
