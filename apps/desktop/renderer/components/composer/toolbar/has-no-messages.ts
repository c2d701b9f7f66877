import type { Session } from '@lumet/shared/sessions/session-projection'

/** In a new chat the toolbar's choices show their names. */
export const hasNoMessages = (session: Session | null): boolean => !session?.messages.length
