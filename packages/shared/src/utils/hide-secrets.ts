/** Shorter ones are no secrets, and may be a part of any word. */
const MIN_SECRET_LENGTH = 4

/** What is shorter may be a word that the data holds, such as the name of the user who signed in. */
const MIN_KEY_LENGTH = 16

/** For data, of which nothing else may change: some servers answer with what was sent to them. */
export function hideKeys(bytes: Buffer, secrets: readonly string[]): Buffer {
  const found = secrets
    .filter(({ length }) => length >= MIN_KEY_LENGTH)
    .flatMap(listForms)
    .filter((form) => bytes.includes(form))
  if (found.length === 0) return bytes
  // In this encoding each byte comes back as it was.
  const asBytes = (text: string) => Buffer.from(text).toString('latin1')
  const hide = (shown: string, form: string) => shown.replaceAll(asBytes(form), '***')
  return Buffer.from(found.reduce(hide, bytes.toString('latin1')), 'latin1')
}

/** The same for data that is a text. */
export const hideKeysIn = (text: string, secrets: readonly string[]): string =>
  hideKeys(Buffer.from(text), secrets).toString()

/** For texts of servers and of the network, which repeat what was sent to them. */
export function hideSecrets(text: string, secrets: readonly string[]): string {
  return secrets
    .filter(({ length }) => length >= MIN_SECRET_LENGTH)
    .flatMap(listForms)
    .reduce((shown, secret) => shown.replaceAll(secret, '***'), text)
}

/** As it is, in an address, in a form and in JSON. */
function listForms(secret: string): string[] {
  const inForm = new URLSearchParams([['', secret]]).toString().slice(1)
  return [secret, encodeURIComponent(secret), inForm, JSON.stringify(secret).slice(1, -1)]
}
