// Lets three windows of one server work at random, over bad lines and restarts, and says where they then differ from
// what a new window shows: node scripts/agree.mjs [seconds] [seed]
import { build } from 'esbuild'
import { bundleNode } from './bundle-node.mjs'
import { runScript, setUp } from './setup.mjs'

await runScript(async () => {
  await setUp(['ripgrep'])
  const { buildChanged } = await import('./build.mjs')
  await buildChanged({ forTests: true })
  await bundleNode({ agree: 'scripts/agree/agree.ts' }, 'build/agree')
  // Each window runs it anew, so that none shares the state of a module.
  await build({
    entryPoints: ['scripts/agree/page.ts'],
    outfile: 'build/agree/page.cjs',
    bundle: true,
    platform: 'node',
    format: 'cjs',
    external: ['ws'],
    loader: { '.svg': 'text', '.png': 'dataurl' },
    define: { 'process.env.LUMET_BRAND': '""', 'import.meta.env': '{}' },
    logLevel: 'error',
  })
  const { agree } = await import('../build/agree/agree.mjs')
  const [seconds = 300, seed = Date.now() % 100_000] = process.argv.slice(2).map(Number)
  const differences = await agree(seconds, seed)
  console.log(
    `${seconds} seconds (seed ${seed}): ${differences === 0 ? 'all agree' : `${differences} differences`}`,
  )
  process.exit(differences === 0 ? 0 : 1)
})
