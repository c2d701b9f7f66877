import { readFileSync, rmSync, statSync, utimes, writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'

const LOOK_MS = 100
const SIGN_MS = 1000
/** Another program may have got the number of a process that was killed. */
const SILENCE_MS = 20_000

/** Waits until no other process has the lock, and gives the function that leaves it. */
export async function lockBuild(file) {
  for (let isFirst = true; !take(file); isFirst = false) {
    if (isFirst) console.error('Another build is under way; waiting for it …')
    await sleep(LOOK_MS)
  }
  const signs = setInterval(() => {
    const now = new Date()
    utimes(file, now, now, () => {
      // After the computer has slept, another build may have taken it over.
    })
  }, SIGN_MS)
  return () => {
    clearInterval(signs)
    rmSync(file, { force: true })
  }
}

function take(file) {
  if (isAbandoned(file)) rmSync(file, { force: true })
  try {
    writeFileSync(file, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if (error.code !== 'EEXIST') throw error
    return false
  }
}

function isAbandoned(file) {
  const stats = statSync(file, { throwIfNoEntry: false })
  if (!stats) return false
  if (Date.now() - stats.mtimeMs > SILENCE_MS) return true
  try {
    process.kill(Number(readFileSync(file, 'utf8')), 0)
    return false
  } catch (error) {
    return error.code === 'ESRCH'
  }
}
