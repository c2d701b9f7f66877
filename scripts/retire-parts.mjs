import { existsSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const DAY_MS = 24 * 60 * 60 * 1000
const LIST = 'current-parts.txt'

/**
 * Parts of programs and pages are named by their content: old ones would pile up. What runs may load its own for the
 * first time long after a build has replaced them, so that each stays for a day from then on. `written` are the names of
 * those that the build has made.
 */
export function retireParts(folder, written) {
  const list = join(folder, LIST)
  const before = existsSync(list) ? readFileSync(list, 'utf8').split('\n') : undefined
  const now = new Date()
  for (const file of readdirSync(folder)) {
    if (file === LIST || written.includes(file)) continue
    const path = join(folder, file)
    const isReplacedNow = before === undefined || before.includes(file)
    if (isReplacedNow) utimesSync(path, now, now)
    else if (now.getTime() - statSync(path).mtimeMs > DAY_MS) rmSync(path, { recursive: true })
  }
  writeFileSync(list, written.join('\n'))
}
