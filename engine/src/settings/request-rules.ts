import { decodeReadable } from '@lumet/shared/sources/rest/api-address'

/** Whether it is asked of an API, such as `GET /orders?page=2`. */
export const isRequest = (target: string) => /^[A-Z]+ (\/|https?:)/.test(target)

/** Whoever forbids a path means it with any query. */
export const listRequests = (target: string, isPermissive: boolean) =>
  isPermissive ? [target] : [target, target.replace(/\?.*/s, '').replace(/(\/|%2f)+/gi, '/')]

/** Many rules were written down as an agent once wrote the call: `GET items`, or with encoded letters. */
export function toRequestPattern(written: string, isPermissive: boolean): string {
  const pattern = decodeReadable(written)
    .replaceAll('#', '%23')
    .replace(/^[a-z]+(?= |$)/i, (method) => method.toUpperCase())
    .replace(/^([A-Z]+) (?![/*]|https?:)/, '$1 /')
  if (isPermissive) return pattern
  // Whoever forbids `DELETE` means any path, and `/items` by any method. Many servers lead on from there to `/items/`.
  return pattern
    .replace(/^[A-Z]+$/, '$& *')
    .replace(/^\//, '* /')
    .replace(/(?<=[^ ])\/$/, '')
}
