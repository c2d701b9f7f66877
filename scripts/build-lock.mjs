import { mkdirSync, readFileSync, rmSync, statSync, utimes, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { SetupError } from './system-tools.mjs'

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
  try {
    mkdirSync(dirname(file), { recursive: true })
    if (isAbandoned(file)) rmSync(file, { force: true })
    writeFileSync(file, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if (error.code === 'EEXIST') return false
    if (!['EACCES', 'EPERM', 'EROFS'].includes(error.code)) throw error
    throw new SetupError(
      `The app was installed or updated but not built since, and you may not write to ${dirname(file)}. Whoever owns that folder has to start the app once.`,
    )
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
