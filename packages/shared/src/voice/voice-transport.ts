/** How recorded speech reaches a model, by the model's id. */
export type VoiceTransport = 'orvan-asr-realtime' | 'orvan-asr-chat' | 'vantrel-task-realtime' | 'unsupported'

const TRANSPORT_BY_MODEL: [pattern: RegExp, transport: VoiceTransport][] = [
  [/^orvan3-asr-flash-realtime(-|$)/i, 'orvan-asr-realtime'],
  [/^orvan3-asr-flash(-\d{4}-\d{2}-\d{2})?$/i, 'orvan-asr-chat'],
  [/^(tolmi-asr|wendrax).*realtime(-|$)/i, 'vantrel-task-realtime'],
]

export function resolveVoiceTransport(modelId: string): VoiceTransport {
  return TRANSPORT_BY_MODEL.find(([pattern]) => pattern.test(modelId))?.[1] ?? 'unsupported'
}

/** Gives text while one speaks; other models take the whole recording at once. */
export function isStreamingVoiceModel(modelId: string): boolean {
  return ['orvan-asr-realtime', 'vantrel-task-realtime'].includes(resolveVoiceTransport(modelId))
}
