import type { VoiceControlMessage, VoiceServerMessage } from '@lumet/shared/voice/voice-protocol'
import { recordSpeech } from './record-speech'

export interface Dictation {
  /** Resolves with the text once it is stopped, with nothing when it is discarded. Fails with what to tell the user. */
  text: Promise<string>
  stop: () => void
  discard: () => void
  /** What was said so far, for another try: nobody should have to say it all again. */
  sound: ArrayBuffer[]
}

const STOP: VoiceControlMessage = { type: 'stop' }

/**
 * Records until it is stopped, or its microphone is pulled out. `onSound` is called with each piece that is heard: a
 * microphone takes a while to start. `onInterim` gets the whole text so far, from models that give it. With the sound of
 * a failed dictation, nothing is recorded: that is written down.
 */
export function dictate(
  url: string,
  onSound: () => void,
  onInterim: (text: string) => void,
  saidBefore?: ArrayBuffer[],
): Dictation {
  const socket = new WebSocket(url)
  let isDiscarded = false
  const waiting: (ArrayBuffer | string)[] = []
  const send = (frame: ArrayBuffer | string) => {
    if (socket.readyState === WebSocket.OPEN) socket.send(frame)
    else if (socket.readyState === WebSocket.CONNECTING) waiting.push(frame)
  }
  socket.onopen = () => waiting.forEach((frame) => socket.send(frame))

  const stop = () => void endRecording().then(() => send(JSON.stringify(STOP)))
  const sound: ArrayBuffer[] = []
  const take = (pcm: ArrayBuffer) => {
    sound.push(pcm)
    send(pcm)
  }
  const record = () =>
    recordSpeech((pcm) => {
      onSound()
      take(pcm)
    }, stop)
  const recording = saidBefore ? Promise.resolve(() => {}) : record()
  const endRecording = () =>
    recording.then(
      (stop) => stop(),
      () => {
        // It never began.
      },
    )
  if (saidBefore) {
    saidBefore.forEach(take)
    stop()
  }
  const text = new Promise<string>((resolve, reject) => {
    recording.catch((error: Error) => {
      reject(error)
      socket.close()
    })
    socket.onmessage = ({ data }) => {
      const message = JSON.parse(data as string) as VoiceServerMessage
      if (message.type === 'interim') onInterim(message.text)
      else if (message.type === 'final') resolve(message.text)
      else if (message.type === 'error') reject(new Error(message.message))
    }
    socket.onclose = ({ reason, code }) => {
      void endRecording()
      if (isDiscarded) resolve('')
      else reject(new Error(reason || `Connection closed (${code})`))
    }
  })
  return {
    text,
    sound,
    stop,
    discard: () => {
      isDiscarded = true
      socket.close()
    },
  }
}
