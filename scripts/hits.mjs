// Lets an agent click in random pages that change before it does, and says what it hit: node scripts/hits.mjs [clicks] [seed]
import { bundleNode } from './bundle-node.mjs'
import { runScript, setUp } from './setup.mjs'

await runScript(async () => {
  await setUp(['browser'])
  await bundleNode({ hits: 'scripts/hits/hits.ts' }, 'build/hits')
  const { countHits } = await import('../build/hits/hits.mjs')
  const [clicks = 1000, seed = Date.now() % 100_000] = process.argv.slice(2).map(Number)
  const { wrong, needless, unchanged } = await countHits(clicks, seed)
  console.log(
    `${clicks} clicks (from seed ${seed}): ${wrong} on another thing than meant, ${needless} of ${unchanged} refused though nothing had changed that matters`,
  )
  process.exit(wrong === 0 ? 0 : 1)
})
