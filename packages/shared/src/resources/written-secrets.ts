import { isRecord } from '@lumet/core/is-record'
import { isSecretName } from '@lumet/core/secret-names'
import { isTemplatedValue } from '../automations/templated-value'

const HIDDEN = '***'

/** In an address or among a program's options, these too name a secret. */
const SHORT_NAMES = /^-*(key|pwd|pass|sig)$/i

/** `?api_key=…` in an address, `--token=…` of a program, `password=…` of a database. */
const NAMED_VALUE = /([\w.-]+)=([^&#;\s]+)/g

/** Of a program, behind its `--header`: `Authorization: Bearer …` */
const HEADER = /^([\w-]+)(: ?)(.+)$/

/** `"token": "…"` in a text that is sent as it stands. */
const JSON_FIELD = /"([\w.-]+)"(\s*:\s*")([^"]+)/g

/** postgres://name:password@host */
const IN_ADDRESS = /(:\/\/[^\s/:@]*:)([^\s/@]+)@/g

/** The same without the secrets that its user wrote into addresses, a program's arguments and named fields. */
export function hideWrittenSecrets(value: unknown): unknown {
  if (typeof value === 'string') {
    return value
      .replace(NAMED_VALUE, (whole, name: string, given: string) =>
        isSecretOption(name) ? `${name}=${hide(given)}` : whole,
      )
      .replace(HEADER, (whole, name: string, gap: string, given: string) =>
        isSecretName(name) ? `${name}${gap}${hide(given)}` : whole,
      )
      .replace(JSON_FIELD, (whole, name: string, gap: string, given: string) =>
        isSecretName(name) ? `"${name}"${gap}${hide(given)}` : whole,
      )
      .replace(IN_ADDRESS, (_, start: string, password: string) => `${start}${hide(password)}@`)
  }
  // An option may stand before its value: --api-key …
  if (Array.isArray(value)) {
    return value.map((item: unknown, i) => {
      const before: unknown = value[i - 1]
      const isNamed = typeof before === 'string' && /^--?[\w-]+$/.test(before) && isSecretOption(before)
      return isNamed && typeof item === 'string' && !item.startsWith('-')
        ? hide(item)
        : hideWrittenSecrets(item)
    })
  }
  if (!isRecord(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, inner]) => [
      name,
      typeof inner === 'string' && isSecretName(name) ? hide(inner) : hideWrittenSecrets(inner),
    ]),
  )
}

function isSecretOption(name: string): boolean {
  return isSecretName(name) || SHORT_NAMES.test(name)
}

/** What only names a secret, such as `$KEY` or `{{token}}`, stays. */
function hide(value: string): string {
  return value === '' || isTemplatedValue(value) || value.includes('{{') ? value : HIDDEN
}
