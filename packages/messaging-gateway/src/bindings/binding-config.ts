import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'

/** How one chat is served. */
export interface BindingConfig {
  /** `streaming` writes the answer as it comes, `progress` shows what the agent does, `final_only` the answer alone. */
  responseMode: 'streaming' | 'progress' | 'final_only'
  /** Where permission requests are answered. */
  approvalChannel: 'chat' | 'app'
  /** While streaming: a line for each tool instead of a typing sign. */
  showToolActivity: boolean
  /** The least time between two edits of a streamed message. */
  editIntervalMs: number
  /** The older form of the response mode. */
  streamResponses?: boolean
}

const DEFAULTS: BindingConfig = {
  responseMode: 'progress',
  approvalChannel: 'chat',
  showToolActivity: false,
  editIntervalMs: 3500,
}

export function normalizeBindingConfig(
  platform: MessagingPlatform,
  given: Partial<BindingConfig> = {},
): BindingConfig {
  const { streamResponses, responseMode = fromOlderForm(streamResponses) } = given
  // WhatsApp has no buttons.
  const approvalChannel =
    platform === 'whatsapp' ? 'app' : (given.approvalChannel ?? DEFAULTS.approvalChannel)
  return { ...DEFAULTS, ...given, responseMode, approvalChannel }
}

function fromOlderForm(streamResponses: boolean | undefined): BindingConfig['responseMode'] {
  if (streamResponses === undefined) return DEFAULTS.responseMode
  return streamResponses ? 'streaming' : 'final_only'
}
