// The agent engine by itself, without the app: `npm run orvan channel start`.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { forgetNpm } from './forget-npm.mjs'
import { ROOT, endWithNpm, runScript, setUp } from './setup.mjs'

await runScript(async () => {
  endWithNpm()
  await setUp(['ripgrep'])
  forgetNpm(ROOT)
  const { buildChanged } = await import('./build.mjs')
  await buildChanged({ only: ['engine'] })
  const program = join(ROOT, 'vendor/orvan-code/dist/cli.js')
  // The engine looks for its other parts beside the program that was started.
  process.argv[1] = program
  await import(pathToFileURL(program).href)
})
