import { coerceInputText } from './input-text'

/** What the user's approval of a plan says to the agent, with what else was typed in the composer. */
export function buildPlanApprovalMessage(t: (key: string) => string, draftInput?: unknown): string {
  const draft = coerceInputText(draftInput).trim()
  const context = draft && ['---', `**${t('plan.additionalUserContext')}**`, draft].join('\n\n')
  return [t('plan.approved'), context].filter(Boolean).join('\n\n')
}
