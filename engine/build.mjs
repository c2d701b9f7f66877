// Builds the engine into the one file that the app starts.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build as bundle } from 'esbuild'

const ROOT = fileURLToPath(new URL('..', import.meta.url))

/** `folder` may be another one for tests, which run beside a started app. */
export async function build(folder = join(ROOT, 'vendor/orvan-code/dist')) {
  await bundle({
    entryPoints: [join(ROOT, 'engine/src/main.ts')],
    outfile: join(folder, 'cli.js'),
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'cjs',
    logLevel: 'warning',
    define: { 'process.env.LUMET_BRAND': JSON.stringify(process.env.LUMET_BRAND ?? '') },
  })
  // Without it, the nearest package.json decides, and that of this repo says "module".
  writeFileSync(join(folder, 'package.json'), '{ "type": "commonjs" }\n')
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await build()
