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

/** Bundles Node programs: `entries` gives each output's name its source file. */
export async function bundleNode(entries, outputFolder) {
  await build({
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
    plugins: [librariesOutside],
    logLevel: 'warning',
  })
}
