/*
 * Supplies openSpeechStream with the hooks for a WebSocket conversation of JSON events. The
 * service speaks first: its session.created is answered with the session's settings, and
 * session.updated marks the stream as ready for audio. Transcription events then feed the partial
 * and the committed text until session.finished settles the transcript. Socket, timers and
 * collected text belong to openSpeechStream; the hooks keep nothing between messages.
 */
import { isRecord } from '@lumet/core/is-record'
import { VOICE_SAMPLE_RATE } from '@lumet/shared/voice/voice-protocol'
import { randomUUID } from 'node:crypto'
import { sanitizeResponseDetails } from '../service-error-text'
import {
  openSpeechStream,
  type SpeechProtocol,
  type VoiceStreamCallbacks,
  type VoiceStreamConfig,
  type VoiceStreamSession,
} from './speech-stream'
import { deriveWebSocketBase } from './web-socket-base'

/** Recognition as a conversation of events, the audio among them. */
export function openOrvanAsrRealtimeStream(
  config: VoiceStreamConfig,
  callbacks: VoiceStreamCallbacks,
): Promise<VoiceStreamSession> {
  return openSpeechStream(realtimeProtocol(config), config, callbacks)
}

const TRANSCRIPTION = 'conversation.item.input_audio_transcription'

function realtimeProtocol({
  baseUrl,
  apiKey,
  model,
  language,
  keytermsContext,
}: VoiceStreamConfig): SpeechProtocol {
  const event = (type: string, fields: object = {}) => ({ event_id: randomUUID(), type, ...fields })
  // Takes the service's message, else its code, else the given sentence; empty strings fall
  // through too, so { message: '', code: 'busy' } is described by "busy".
  const describe = (error: unknown, otherwise: string) => {
    const { message, code } = isRecord(error) ? error : {}
    return new Error(sanitizeResponseDetails(textOf(message) || textOf(code) || otherwise, apiKey))
  }
  return {
    url: `${deriveWebSocketBase(baseUrl)}/ws/v1/realtime?${new URLSearchParams({ model })}`,
    greeting: [],
    receive(message, stream) {
      switch (message.type) {
        case 'session.created': {
          // Spreading an unset language or context adds no key, so the service gets no empty
          // setting.
          const session = {
            input_audio_format: 'pcm',
            sample_rate: VOICE_SAMPLE_RATE,
            input_audio_transcription: {
              ...(language && { language }),
              ...(keytermsContext && { corpus_text: keytermsContext }),
            },
            // Speech ends when the user says so.
            turn_detection: null,
          }
          return stream.send(event('session.update', { session }))
        }
        case 'session.updated':
          return stream.ready()
        case 'session.finished':
          return stream.finished()
        case `${TRANSCRIPTION}.text`:
          // The two parts join without a space, 'Hel' and 'lo' giving "Hello", and a missing part
          // counts as ''. showPartial puts the committed text in front.
          return stream.showPartial((textOf(message.text) + textOf(message.stash)).trim())
        case `${TRANSCRIPTION}.completed`:
          // Committing also clears the partial. An event without a text transcript changes
          // nothing.
          if (typeof message.transcript === 'string') stream.commit(message.transcript)
          return
        case `${TRANSCRIPTION}.failed`:
          return stream.fail(describe(message.error, 'Orvan ASR realtime transcription failed.'))
        case 'error':
          return stream.fail(describe(message.error, 'Orvan ASR realtime request failed.'))
      }
    },
    encodeAudio: (pcm) =>
      JSON.stringify(event('input_audio_buffer.append', { audio: pcm.toString('base64') })),
    // The array's order is the sending order: the audio is committed before the session is asked
    // to finish.
    endOfSpeech: () => [event('input_audio_buffer.commit'), event('session.finish')],
    countsUnsendable: false,
    texts: {
      unreadable: '[voice] failed to parse Orvan ASR realtime message:',
      connectTimeout: 'Orvan ASR realtime connection timed out.',
      finishTimeout: 'Orvan ASR realtime finish timed out.',
      closedEarly: 'Orvan ASR realtime connection closed.',
      finishedEarly: 'Orvan ASR realtime session finished before it was ready.',
      closedLate: 'Orvan ASR realtime connection closed unexpectedly. Transcript may be incomplete.',
      dropping: () => '[voice] dropping Orvan ASR realtime audio due to socket backpressure.',
    },
  }
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
