/** After the name of something secret, up to the end of its value. */
const NAMED =
  /((?:token|key|secret|password|credential|auth)[\w-]*\\?["']?\s*[:=]\s*)(\\?"[^"]*"|'[^']*'|(?:(?:Bearer|Basic|Token)\s+)?[^\s,;&}]+)/gi

/** Wherever it stands. */
const BEARER = /\b(Bearer\s+)[\w.~+/=-]{8,}/gi

/** Of a database or a proxy: postgres://name:password@host */
const IN_ADDRESS = /(:\/\/[^\s/:@]*:)[^\s/]+@/g

/** For texts that leave the machine, such as reports of errors. */
export function redactSecrets(text: string): string {
  return text
    .replace(NAMED, '$1[REDACTED]')
    .replace(BEARER, '$1[REDACTED]')
    .replace(IN_ADDRESS, '$1[REDACTED]@')
}
