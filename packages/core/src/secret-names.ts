/** `max_tokens` and its like are numbers. */
const SECRET_NAMES =
  /(?<!(?:^|[^a-z])max[\w-]*)token|secret|password|credential|api.?key|access.?key|authorization|cookie/i

/** Whether a field, a header or an option of this name usually holds a secret. */
export function isSecretName(name: string): boolean {
  return SECRET_NAMES.test(name)
}
