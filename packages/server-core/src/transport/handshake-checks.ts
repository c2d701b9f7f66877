import { PROTOCOL_VERSION } from '@lumet/shared/protocol/envelope'

/** Says why a client's protocol version cannot be served, or nothing when it can. Only major numbers count. */
export function versionRefusal(version: unknown): string | undefined {
  const server = `Server protocol ${PROTOCOL_VERSION}`
  if (typeof version !== 'string' || version === '') return `Missing protocolVersion. ${server}`
  return majorNumber(version) === majorNumber(PROTOCOL_VERSION) ? undefined : `${server}, client ${version}`
}

function majorNumber(version: string): number | undefined {
  const digits = /^\s*(\d+)/.exec(version)?.[1]
  return digits === undefined ? undefined : Number(digits)
}

export type Validator = (text: string) => Promise<boolean> | boolean

/** A check that fails counts as a refusal. */
export async function accepts(validate: Validator | undefined, text: unknown): Promise<boolean> {
  if (!validate || typeof text !== 'string' || text === '') return false
  try {
    return await validate(text)
  } catch {
    return false
  }
}
