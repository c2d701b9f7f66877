/** Names a variable, which is looked up only when the webhook is called. */
export function isTemplatedValue(value: string): boolean {
  return /\$[A-Z_{]/.test(value)
}
