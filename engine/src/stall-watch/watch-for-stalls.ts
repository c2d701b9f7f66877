import { dirname, join } from 'node:path'
import { Worker } from 'node:worker_threads'

const HEARTBEAT_MS = 1000
/** A short life needs no watcher, and the start is quicker without. */
const START_AFTER_MS = 5000

/** Has a thread of its own tell the log when this one hangs, while it hangs; gives the way to stop that. */
export function watchForStalls(): () => void {
  const beats = new Int32Array(new SharedArrayBuffer(4))
  const heart = setInterval(() => Atomics.add(beats, 0, 1), HEARTBEAT_MS).unref()
  let watcher: Worker | undefined
  const start = setTimeout(() => {
    watcher = new Worker(join(dirname(process.argv[1] ?? ''), 'stall-watcher.js'), { workerData: beats })
    watcher.on('error', (error) => console.error(`The watcher for stalls ended: ${error.message}`))
    watcher.unref()
  }, START_AFTER_MS).unref()
  return () => {
    clearInterval(heart)
    clearTimeout(start)
    void watcher?.terminate()
  }
}
