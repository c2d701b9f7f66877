import { runScript, setUp } from './setup.mjs'

await runScript(async () => {
  setUp(['ripgrep'])
  const { buildChanged } = await import('./build.mjs')
  await buildChanged()
  await import('../build/main/headless.mjs')
})
