import { isRecord } from '@lumet/core/is-record'

type Settings = Record<string, unknown>

const hostOf = (baseUrl: unknown) =>
  typeof baseUrl === 'string' && URL.canParse(baseUrl) ? new URL(baseUrl).host : undefined

const readHosts = ({ formerModels }: Settings) => (isRecord(formerModels) ? formerModels : {})

/**
 * Notes in the engine's settings who offered the models that are taken out of them. Chats and automations know a model
 * by its id alone, and must not find another provider behind it.
 */
export function noteFormerModels(settings: Settings, entries: readonly Settings[]): void {
  if (entries.length === 0) return
  const hosts = entries.map(({ id, baseUrl }) => [id, hostOf(baseUrl)] as const)
  settings.formerModels = { ...readHosts(settings), ...Object.fromEntries(hosts) }
}

export function wasOfOtherHost(settings: Settings, id: string, baseUrl: string): boolean {
  const hosts = readHosts(settings)
  return Object.hasOwn(hosts, id) && hosts[id] !== hostOf(baseUrl)
}
