import { join } from 'node:path'
import { build } from 'esbuild'
import { ROOT } from './setup.mjs'

// Our own packages are bundled from source; everything else is loaded from node_modules.
const librariesOutside = {
  name: 'libraries-outside',
  setup(build) {
    build.onResolve({ filter: /^[^./]/ }, ({ path, kind }) =>
      kind === 'entry-point' || path.startsWith('@lumet/') ? undefined : { path, external: true },
    )
  },
}

/** These bring files or programs of their own. */
const NOT_TO_BUNDLE = ['sharp', 'electron-log', 'fsevents']

/**
 * Bundles Node programs: `entries` gives each output's name its source file. Gives the files written. With its libraries a program takes longer
 * to bundle, and half the time to load.
 */
export async function bundleNode(entries, outputFolder, { withLibraries = false } = {}) {
  const { metafile } = await build({
    absWorkingDir: ROOT,
    entryPoints: Object.entries(entries).map(([out, source]) => ({ out, in: join(ROOT, source) })),
    outdir: join(ROOT, outputFolder),
    outExtension: { '.js': '.mjs' },
    bundle: true,
    splitting: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    sourcemap: true,
    define: { 'process.env.LUMET_BRAND': JSON.stringify(process.env.LUMET_BRAND ?? '') },
    ...(withLibraries
      ? {
          external: NOT_TO_BUNDLE,
          mainFields: ['module', 'main'],
          // For libraries that are no modules themselves.
          banner: {
            js: "import { createRequire as makeRequire } from 'node:module'; const require = makeRequire(import.meta.url);",
          },
        }
      : { plugins: [librariesOutside] }),
    metafile: true,
    logLevel: 'warning',
  })
  return Object.keys(metafile.outputs)
}
