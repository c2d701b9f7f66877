import { CUT_ANSWERS } from '@lumet/shared/dadud/errors/model-failures'
import type { EventEmitter } from 'node:events'
import type { BridgeEvents, ChannelBridge } from './channel-bridge'

/** Whoever reads an answer that broke off would take it for whole. */
export function tellIfCut(bridge: EventEmitter<BridgeEvents>, sessionId: string, stopReason = ''): void {
  const cut = CUT_ANSWERS[stopReason]
  if (cut) bridge.emit('textChunk', sessionId, `\n\n⚠️ ${cut}.`)
}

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
