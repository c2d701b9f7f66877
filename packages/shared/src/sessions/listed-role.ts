import type { MessageRole } from './message-types'

const LISTED_ROLES: readonly MessageRole[] = ['user', 'assistant', 'plan', 'tool', 'error']

/** The role as a list of sessions names it beside a session whose last message has it; passing notes have none. */
export function getListedRole(role: MessageRole | undefined): MessageRole | undefined {
  return role && LISTED_ROLES.includes(role) ? role : undefined
}
