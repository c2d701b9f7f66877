// Runs on the browser's audio thread, whose globals the compiler doesn't know.
declare class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void

/** A tenth of a second. */
const CHUNK_SAMPLES = 1600

/** Posts what it hears as chunks of 16-bit samples. */
class PcmProcessor extends AudioWorkletProcessor {
  #chunk = new Int16Array(CHUNK_SAMPLES)
  #length = 0

  process([input]: Float32Array[][]): boolean {
    for (const sample of input?.[0] ?? []) {
      this.#chunk[this.#length++] = Math.max(-1, Math.min(1, sample)) * 0x7fff
      if (this.#length < CHUNK_SAMPLES) continue
      this.port.postMessage(this.#chunk.buffer, [this.#chunk.buffer])
      this.#chunk = new Int16Array(CHUNK_SAMPLES)
      this.#length = 0
    }
    return true
  }
}

registerProcessor('pcm', PcmProcessor)
