/** What reaches one bot. */
export interface WeComSettings {
  botId: string
  secret: string
  /** Where the platform is served, as "wss://…"; the public one when absent. */
  wsUrl?: string
}

export function parseWeComConfig(
  name: string,
  { botId, secret, wsUrl }: Partial<WeComSettings>,
): WeComSettings {
  if (!isText(botId) || !isText(secret))
    throw new Error(`Channel "${name}" requires botId and secret for WeCom.`)
  if (!isText(wsUrl)) return { botId, secret }
  if (!URL.canParse(wsUrl) || new URL(wsUrl).protocol !== 'wss:')
    throw new Error(`Channel "${name}" requires wsUrl to use wss://.`)
  return { botId, secret, wsUrl }
}

const isText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''
