import { forgetNpm } from './forget-npm.mjs'
import {
  ROOT,
  endWithNpm,
  goWithoutDisplay,
  keepTerminalQuiet,
  listAppTools,
  runScript,
  setUp,
} from './setup.mjs'

await runScript(async () => {
  endWithNpm()
  goWithoutDisplay()
  keepTerminalQuiet()
  await setUp(listAppTools())
  forgetNpm(ROOT)
  const { buildChanged } = await import('./build.mjs')
  await buildChanged()
  if (process.env.LUMET_HEADLESS) await import('../build/main/headless.mjs')
  else await import('../build/main/desktop.mjs')
})
