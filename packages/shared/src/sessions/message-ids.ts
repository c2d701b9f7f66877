/**
 * Joins a prefix, the time in milliseconds and up to six random base-36 characters.
 */
export function generateMessageId(): string {
  return `msg-${timeAndChance()}`
}

export function generatePlanMessageId(): string {
  return `plan-${timeAndChance()}`
}

function timeAndChance(): string {
  return `${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
}
