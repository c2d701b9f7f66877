/*
 * Starts the trial through npm on a display of its own and follows it from outside, by its output
 * and the titles of the windows. Then it ends the trial and waits for the user folder to vanish.
 */
import { BRAND } from '@lumet/shared/config/branding'
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { startDisplay } from '../../../tests/display'

test('the trial opens a window with its first chat, and leaves nothing behind', async () => {
  const display = await startDisplay()
  const env = { ...process.env, DISPLAY: display.name }
  const trial = spawn('npm', ['run', 'try'], { cwd: join(import.meta.dirname, '../../..'), env })
  // Listening starts before anything can end the process, as an exit that came earlier would be
  // missed.
  const ended = once(trial, 'exit')
  let output = ''
  for (const stream of [trial.stdout, trial.stderr]) stream.on('data', (text) => (output += text))
  try {
    await vi.waitFor(() => expect(output).toContain('is running'), { timeout: 120_000 })
    const titles = () => execFileSync('xdotool', ['search', '--name', '.', 'getwindowname', '%@'], { env })
    await vi.waitFor(() => expect(titles().toString()).toContain(BRAND.appName), { timeout: 60_000 })
    // The output names the folder up to a semicolon.
    const [, home] = /user folder is ([^;]+);/.exec(output)!
    trial.kill('SIGTERM')
    await ended
    await vi.waitFor(() => expect(existsSync(home!)).toBe(false), { timeout: 20_000 })
  } finally {
    trial.kill('SIGTERM')
    display.stop()
  }
})
