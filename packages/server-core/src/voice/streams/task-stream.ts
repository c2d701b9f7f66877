/*
 * Supplies openSpeechStream with the hooks for a service that runs one recognition task per
 * connection. The run-task command goes out when the socket opens, and task-started makes the
 * stream ready for audio. Results then update the transcript until finish-task is answered by
 * task-finished, which settles it; task-failed ends the stream with an error instead.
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

/** Recognition as a task that the service runs while audio flows as it is. */
export function openVoiceStream(
  config: VoiceStreamConfig,
  callbacks: VoiceStreamCallbacks,
): Promise<VoiceStreamSession> {
  return openSpeechStream(taskProtocol(config), config, callbacks)
}

function taskProtocol({ baseUrl, apiKey, model, language }: VoiceStreamConfig): SpeechProtocol {
  // Made once per stream: run-task and finish-task must name the same task.
  const taskId = randomUUID()
  // The empty input is spread last, so it is present in both commands whatever the payload holds.
  const command = (action: string, payload: object) => ({
    header: { action, task_id: taskId, streaming: 'duplex' },
    payload: { ...payload, input: {} },
  })
  return {
    url: `${deriveWebSocketBase(baseUrl)}/ws/v1/tasks`,
    greeting: [
      command('run-task', {
        task_group: 'audio',
        task: 'asr',
        function: 'recognition',
        model,
        parameters: {
          format: 'pcm',
          sample_rate: VOICE_SAMPLE_RATE,
          ...(language && { language_hints: [language] }),
        },
      }),
    ],
    receive({ header, payload }, stream) {
      if (!isRecord(header)) return
      if (header.event === 'task-started') stream.ready()
      else if (header.event === 'task-finished') stream.finished()
      else if (header.event === 'task-failed') {
        const code = typeof header.error_code === 'string' ? header.error_code : 'error'
        const reason = typeof header.error_message === 'string' ? header.error_message : 'no reason given'
        const details = sanitizeResponseDetails(reason, apiKey)
        stream.fail(new Error(`Voice stream failed (${code}): ${details}`))
      } else if (header.event === 'result-generated') {
        // Ends up as false or a non-record when a level of the answer is missing, which the next
        // check turns away.
        const sentence = isRecord(payload) && isRecord(payload.output) && payload.output.sentence
        if (!isRecord(sentence) || sentence.heartbeat || typeof sentence.text !== 'string') return
        // An empty partial would replace the words shown since the last commit with nothing.
        if (!sentence.text) return
        // Partials replace one another, ended sentences add up: after a committed "Hello." the
        // partials "how" and "how are" show "Hello. how" and then "Hello. how are".
        if (sentence.sentence_end === true) stream.commit(sentence.text)
        else stream.showPartial(sentence.text)
      }
    },
    // The samples go out unchanged as a binary frame, while commands are JSON text.
    encodeAudio: (pcm) => pcm,
    endOfSpeech: () => [command('finish-task', {})],
    countsUnsendable: true,
    texts: {
      unreadable: '[voice] failed to parse stream message:',
      connectTimeout: 'Voice stream connection timed out.',
      finishTimeout: 'Voice stream finish timed out.',
      closedEarly: 'Voice stream closed before it started.',
      finishedEarly: 'Voice stream finished before it started.',
      closedLate: 'Voice stream connection closed unexpectedly. Transcript may be incomplete.',
      dropping: ({ frames, bytes }) =>
        `[voice] dropping Vantrel audio due to socket backpressure (dropped ${frames} frame(s) / ${bytes} bytes so far)`,
      recovered: ({ frames, bytes }) =>
        `[voice] Vantrel socket recovered from backpressure (dropped ${frames} frame(s) / ${bytes} bytes total)`,
    },
  }
}
