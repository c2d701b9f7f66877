import type { ChannelBridge } from './channel-bridge'

/** Follows what a session says during one prompt. The answer is what it says last, after all its tools have run. */
export function collectAnswer(bridge: Pick<ChannelBridge, 'on' | 'off'>, sessionId: string) {
  let chunks: string[] = []
  let commandOutput = ''
  const onChunk = (id: string, text: string) => {
    if (id === sessionId) chunks.push(text)
  }
  const onCommandOutput = (id: string, text: string) => {
    if (id === sessionId) commandOutput = text
  }
  const onBoundary = (id: string) => {
    if (id !== sessionId) return
    chunks = []
    commandOutput = ''
  }
  bridge.on('textChunk', onChunk)
  bridge.on('slashCommandOutput', onCommandOutput)
  bridge.on('responseBoundary', onBoundary)
  return {
    text: () => chunks.join('') || commandOutput,
    stop() {
      bridge.off('textChunk', onChunk)
      bridge.off('slashCommandOutput', onCommandOutput)
      bridge.off('responseBoundary', onBoundary)
    },
  }
}
