import { VOICE_SAMPLE_RATE } from '@lumet/shared/voice/voice-protocol'
import workletUrl from './pcm-worklet?worker&url'

/** Hands over the microphone's sound as it comes, until the undo is called. `onLost` tells that it was pulled out. */
export async function recordSpeech(
  onChunk: (pcm: ArrayBuffer) => void,
  onLost: () => void,
): Promise<() => void> {
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  for (const track of microphone.getTracks()) track.onended = onLost
  // The browser converts to its rate.
  const context = new AudioContext({ sampleRate: VOICE_SAMPLE_RATE })
  const stop = () => {
    for (const track of microphone.getTracks()) track.stop()
    void context.close()
  }
  try {
    await context.audioWorklet.addModule(workletUrl)
  } catch (error) {
    stop()
    throw error
  }
  const pcm = new AudioWorkletNode(context, 'pcm', { numberOfOutputs: 0 })
  pcm.port.onmessage = ({ data }) => onChunk(data as ArrayBuffer)
  context.createMediaStreamSource(microphone).connect(pcm)
  return stop
}
