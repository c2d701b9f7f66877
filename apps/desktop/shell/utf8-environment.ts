import { execFileSync } from 'node:child_process'

/**
 * For programs of the desktop that read and write paths. Without a locale in UTF-8, as on many a remote desktop, the
 * browser loses what pages stored in a folder with other letters than English ones, or stands still, and the file
 * dialog gives "??".
 */
export function utf8Environment(): NodeJS.ProcessEnv {
  return process.platform !== 'linux' || hasUtf8Locale() ? process.env : { ...process.env, LC_ALL: 'C.UTF-8' }
}

/** The name alone doesn't tell: where the locale that it names is not installed, programs take plain ASCII. */
function hasUtf8Locale(): boolean {
  try {
    const stdio = ['ignore', 'pipe', 'ignore'] as const
    return execFileSync('locale', ['charmap'], { stdio: [...stdio], encoding: 'utf8' }).trim() === 'UTF-8'
  } catch {
    return false
  }
}
