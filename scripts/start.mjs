import { endWithNpm, goWithoutDisplay, keepTerminalQuiet, listAppTools, runScript, setUp } from './setup.mjs'

await runScript(async () => {
  endWithNpm()
  goWithoutDisplay()
  keepTerminalQuiet()
  await setUp(listAppTools())
  const { buildChanged } = await import('./build.mjs')
  await buildChanged()
  if (process.env.LUMET_HEADLESS) await import('../build/main/headless.mjs')
  else await import('../build/main/desktop.mjs')
})
