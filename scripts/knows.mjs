// Lets people chat at random and says where the model was told something else than a new window shows:
// node scripts/knows.mjs [seconds] [seed]
import { bundleNode } from './bundle-node.mjs'
import { runScript, setUp } from './setup.mjs'

await runScript(async () => {
  await setUp(['ripgrep'])
  const { buildChanged } = await import('./build.mjs')
  await buildChanged({ forTests: true })
  await bundleNode({ knows: 'scripts/knows/knows.ts' }, 'build/knows')
  const { compareKnowledge } = await import('../build/knows/knows.mjs')
  const [seconds = 300, seed = Date.now() % 100_000] = process.argv.slice(2).map(Number)
  const count = await compareKnowledge(seconds, seed)
  console.log(
    `${seconds} seconds (seed ${seed}): ${count === 0 ? 'it knows what is shown' : `${count} differences`}`,
  )
  process.exit(count === 0 ? 0 : 1)
})
