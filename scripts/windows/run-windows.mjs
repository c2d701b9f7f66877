import { build } from 'esbuild'
import { bundleNode } from '../bundle-node.mjs'
import { runScript, setUp } from '../setup.mjs'

/** Builds the app and runs what `scripts/<name>/<name>.ts` exports under its name: [seconds] [seed]. */
export const runWindows = (name) =>
  runScript(async () => {
    await setUp(['ripgrep'])
    const { buildChanged } = await import('../build.mjs')
    await buildChanged({ forTests: true })
    await bundleNode({ [name]: `scripts/${name}/${name}.ts` }, `build/${name}`)
    // Each window runs it anew, so that none shares the state of a module.
    await build({
      entryPoints: ['scripts/windows/page.ts'],
      outfile: 'build/windows/page.cjs',
      bundle: true,
      platform: 'node',
      format: 'cjs',
      external: ['ws'],
      loader: { '.svg': 'text', '.png': 'dataurl' },
      define: { 'process.env.LUMET_BRAND': '""', 'import.meta.env': '{}' },
      logLevel: 'error',
    })
    const { [name]: run } = await import(`../../build/${name}/${name}.mjs`)
    const [seconds = 300, seed = Date.now() % 100_000] = process.argv.slice(2).map(Number)
    const differences = await run(seconds, seed)
    console.log(
      `${seconds} seconds (seed ${seed}): ${differences === 0 ? 'all agree' : `${differences} differences`}`,
    )
    process.exit(differences === 0 ? 0 : 1)
  })
