/*
 * Sets up the app, builds what has changed, then loads the headless or desktop entry.
 */
import { runScript, setUpApp } from './setup.mjs'

await runScript(async () => {
  await setUpApp()
  const { buildChanged } = await import('./build.mjs')
  await buildChanged()
  if (process.env.LUMET_HEADLESS) await import('../build/main/headless.mjs')
  else await import('../build/main/desktop.mjs')
})
