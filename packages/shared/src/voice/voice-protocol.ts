/** Recorded speech is 16-bit little-endian mono PCM at this rate. */
export const VOICE_SAMPLE_RATE = 16_000

/** Between the recording window and the app: audio goes as binary frames, these as JSON texts. */
export interface VoiceControlMessage {
  type: 'start' | 'stop' | 'abort'
}

export type VoiceServerMessage =
  | { type: 'ready'; streaming: boolean; model: string }
  /** The whole transcript so far. */
  | { type: 'interim'; text: string }
  | { type: 'final'; text: string }
  | { type: 'error'; message: string }
