// Whether the disk runs full while npm is at work. npm then fails with whatever it misses first, such as a folder, and by
// clearing away what it has begun makes room again before anybody can look. On Node's built-ins alone.
import fs from 'node:fs'

const FULL_BYTES = 5_000_000

/** Gives back what ends the watch, and says whether the disk was full. */
export function watchDisk(folder) {
  let wasFull = false
  const look = () =>
    fs.statfs(folder, (_error, disk) => {
      if (disk && disk.bavail * disk.bsize < FULL_BYTES) wasFull = true
    })
  const timer = setInterval(look, 500)
  return () => {
    clearInterval(timer)
    return wasFull
  }
}
