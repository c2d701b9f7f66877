// Builds the engine's programs: the one that the app starts, and beside it what is loaded only when it is needed.
import { mkdirSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build as bundle } from 'esbuild'
import { retireParts } from '../scripts/retire-parts.mjs'

const ROOT = fileURLToPath(new URL('..', import.meta.url))
const source = (path) => join(ROOT, 'engine/src', path)

const COMMON = {
  bundle: true,
  platform: 'node',
  target: 'node20',
  logLevel: 'warning',
  define: { 'process.env.LUMET_BRAND': JSON.stringify(process.env.LUMET_BRAND ?? '') },
}

/** `folder` may be another one for tests, which run beside a started app. */
export async function build(folder = join(ROOT, 'vendor/orvan-code/dist')) {
  mkdirSync(folder, { recursive: true })
  const [, { metafile }] = await Promise.all([
    bundle({
      ...COMMON,
      entryPoints: {
        cli: source('main.ts'),
        'stall-watcher': source('stall-watch/stall-watcher.ts'),
        'read-worker': source('tools/read-worker.ts'),
        'edit-worker': source('tools/edit-worker.ts'),
      },
      // It brings files of its own.
      external: ['pdfjs-dist'],
      outdir: folder,
      format: 'cjs',
    }),
    bundle({
      ...COMMON,
      entryPoints: { commands: source('channels/commands.ts') },
      outdir: join(folder, 'channels'),
      outExtension: { '.js': '.mjs' },
      splitting: true,
      metafile: true,
      format: 'esm',
      mainFields: ['module', 'main'],
      // For libraries that are no modules themselves.
      banner: {
        js: "import { createRequire as makeRequire } from 'node:module'; const require = makeRequire(import.meta.url); const __dirname = import.meta.dirname;",
      },
    }),
  ])
  retireParts(
    join(folder, 'channels'),
    Object.keys(metafile.outputs).map((path) => basename(path)),
  )
  // Without it, the nearest package.json decides, and that of this repo says "module".
  writeFileSync(join(folder, 'package.json'), '{ "type": "commonjs" }\n')
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await build()
