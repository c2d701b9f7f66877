import { trimMessage } from '@lumet/core/trim-message'
import { coerceInputText } from './input-text'

/** What the user's approval of a plan says to the agent, with what else was typed in the composer. */
export function buildPlanApprovalMessage(t: (key: string) => string, draftInput?: unknown): string {
  const draft = trimMessage(coerceInputText(draftInput))
  return [t('plan.approved'), draft && nameContext(t) + draft].filter(Boolean).join('\n\n')
}

const nameContext = (t: (key: string) => string) => `---\n\n**${t('plan.additionalUserContext')}**\n\n`

/** What the user typed beside an approval; nothing for any other message. */
export function readPlanApproval(t: (key: string) => string, message: string): string | undefined {
  if (!message.startsWith(t('plan.approved'))) return undefined
  return message.slice(t('plan.approved').length).trim().replace(nameContext(t), '')
}
