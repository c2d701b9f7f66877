/** `max_tokens` and its like are numbers, though not `MAX_BOT_TOKEN`. */
const SECRET_NAMES =
  /token(?!s)|(?<!(?:^|[^a-z])max[\w-]*)tokens|secret|password|credential|api.?key|access.?key|authorization|cookie/i

/** Whether a field, a header or an option of this name usually holds a secret. */
export function isSecretName(name: string): boolean {
  return SECRET_NAMES.test(name)
}
