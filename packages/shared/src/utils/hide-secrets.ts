/** Shorter ones are no secrets, and may be a part of any word. */
const MIN_SECRET_LENGTH = 4

/** For texts of servers and of the network, which repeat what was sent to them. */
export function hideSecrets(text: string, secrets: readonly string[]): string {
  return secrets
    .filter(({ length }) => length >= MIN_SECRET_LENGTH)
    .flatMap((secret) => [secret, encodeURIComponent(secret)])
    .reduce((shown, secret) => shown.replaceAll(secret, '***'), text)
}
