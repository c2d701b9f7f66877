import { runScript, setUp } from './setup.mjs'

await runScript(async () => {
  const isHeadless = Boolean(process.env.LUMET_HEADLESS)
  setUp(isHeadless ? ['ripgrep'] : ['ripgrep', 'browser'])
  const { buildChanged } = await import('./build.mjs')
  await buildChanged()
  if (isHeadless) await import('../build/main/headless.mjs')
  else await import('../build/main/desktop.mjs')
})
