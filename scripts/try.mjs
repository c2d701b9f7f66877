// The app with everything to try it out: a user folder of its own, a scripted model, a small shop's database and a
// first chat. Nothing of the user's own set-up is read or changed.
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ROOT, runScript, setUpApp } from './setup.mjs'

await runScript(async () => {
  await setUpApp()
  const { buildChanged } = await import('./build.mjs')
  const { bundleNode } = await import('./bundle-node.mjs')
  await buildChanged()
  const programs = {
    servers: 'tests/trial/trial-servers.ts',
    prepare: 'tests/trial/prepare.ts',
    stock: 'tests/trial/stock-server.ts',
  }
  await bundleNode(programs, 'build/trial')

  const home = mkdtempSync(join(tmpdir(), 'lumet-try-'))
  process.on('exit', () => rmSync(home, { recursive: true, force: true, maxRetries: 3 }))
  Object.assign(process.env, { HOME: home, USERPROFILE: home })
  process.env.LUMET_FEATURE_AUTOMATIONS ??= '1'
  process.env.LUMET_FEATURE_SKILL_MARKETPLACE ??= '1'
  for (const name of Object.keys(process.env)) {
    // The last ones lead into the user's home folder again.
    if (/^ORVAN_|^LUMET_(CONFIG|USER_DATA)_DIR$|^XDG_.*_HOME$/.test(name)) delete process.env[name]
  }

  console.log('Starting a scripted model and a small shop’s database …')
  const servers = fork(join(ROOT, 'build', 'trial', 'servers.mjs'))
  const [addresses] = await once(servers, 'message')
  const { prepareTrial } = await import('../build/trial/prepare.mjs')
  await prepareTrial(join(ROOT, 'build', 'main', 'headless.mjs'), addresses)
  console.log(`Ready. This trial’s user folder is ${home}; it goes away when the app ends.`)
  await import(process.env.LUMET_HEADLESS ? '../build/main/headless.mjs' : '../build/main/desktop.mjs')
})
