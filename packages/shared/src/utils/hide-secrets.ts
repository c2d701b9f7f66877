/** Shorter ones are no secrets, and may be a part of any word. */
const MIN_SECRET_LENGTH = 4

/** What is shorter may be a word that the data holds, such as the name of the user who signed in. */
const MIN_KEY_LENGTH = 16

/** For data, of which nothing else may change: some servers answer with what was sent to them. */
export function hideKeys(bytes: Buffer, secrets: readonly string[]): Buffer {
  const found = listForms(secrets, MIN_KEY_LENGTH).filter((form) => bytes.includes(form))
  if (found.length === 0) return bytes
  // In this encoding each byte comes back as it was.
  const asBytes = found.map((form) => Buffer.from(form).toString('latin1'))
  return Buffer.from(hideForms(bytes.toString('latin1'), asBytes), 'latin1')
}

/** The same for texts, of which a record may hold thousands. */
export function createKeyHider(secrets: readonly string[]): (text: string) => string {
  const forms = listForms(secrets, MIN_KEY_LENGTH)
  return (text) => hideForms(text, forms)
}

/** For texts of servers and of the network, which repeat what was sent to them. */
export const hideSecrets = (text: string, secrets: readonly string[]): string =>
  hideForms(text, listForms(secrets, MIN_SECRET_LENGTH))

const hideForms = (text: string, forms: readonly string[]) =>
  forms.reduce((shown, form) => shown.replaceAll(form, '***'), text)

/** Each as it is, in an address, in a form and in JSON. */
const listForms = (secrets: readonly string[], minLength: number) =>
  secrets
    .filter(({ length }) => length >= minLength)
    .flatMap((secret) => {
      const inForm = new URLSearchParams([['', secret]]).toString().slice(1)
      return [...new Set([secret, encodeURIComponent(secret), inForm, JSON.stringify(secret).slice(1, -1)])]
    })
