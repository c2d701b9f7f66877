import { build } from 'esbuild'
import { ROOT } from './setup.mjs'

/** Bundles the script that the shell runs first in every page. */
export async function bundlePageScript(source, output) {
  await build({
    absWorkingDir: ROOT,
    entryPoints: [source],
    outfile: output,
    bundle: true,
    platform: 'browser',
    target: 'chrome120',
    format: 'iife',
    minify: true,
    define: { 'process.env.LUMET_BRAND': JSON.stringify(process.env.LUMET_BRAND ?? '') },
    logLevel: 'warning',
  })
}
