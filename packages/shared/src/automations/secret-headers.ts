const SECRET_HEADER_PATTERNS = [/^authorization$/i, /^proxy-authorization$/i, /api[-_]?key/i]

/** Whether an HTTP header of this name usually carries a secret. */
export function isSecretHeader(name: string): boolean {
  return SECRET_HEADER_PATTERNS.some((pattern) => pattern.test(name))
}

/** Names a variable, which is looked up only when the webhook is called. */
export function isTemplatedValue(value: string): boolean {
  return /\$[A-Z_{]/.test(value)
}
