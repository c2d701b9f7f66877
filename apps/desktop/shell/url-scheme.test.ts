import { readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openExternal } from './open-outside'
import { registerUrlScheme } from './url-scheme'

test.runIf(process.platform === 'linux')('the system starts the app for a link', async () => {
  // A plain desktop, whose programs read the entry with a script.
  for (const name of ['XDG_CURRENT_DESKTOP', 'XDG_DATA_HOME', 'XDG_CONFIG_HOME']) vi.stubEnv(name, undefined)
  vi.stubEnv('DISPLAY', ':0')
  const app = join(homedir(), 'app.mjs')
  const heard = join(homedir(), 'heard')
  writeFileSync(
    app,
    `import { writeFileSync } from 'node:fs'; writeFileSync('${heard}', process.argv.slice(2).join())`,
  )
  const command = [process.execPath, app]
  await registerUrlScheme('trial', { id: 'trial-app', name: 'Trial', iconFile: '/icon.png', command })
  await openExternal('trial://settings/a%20b')
  // On a busy machine the system's command still runs by now.
  await vi.waitFor(() => expect(readFileSync(heard, 'utf8')).toBe('trial://settings/a%20b'))
})
