// Kills the server and its engine at random moments while people work, and says what was lost: node scripts/kills.mjs [kills] [seed]
import { bundleNode } from './bundle-node.mjs'
import { runScript, setUp } from './setup.mjs'

await runScript(async () => {
  await setUp(['ripgrep'])
  const { buildChanged } = await import('./build.mjs')
  await buildChanged({ forTests: true })
  await bundleNode({ kills: 'scripts/kills/kills.ts' }, 'build/kills')
  const { survive } = await import('../build/kills/kills.mjs')
  const [kills = 100, seed = Date.now() % 100_000] = process.argv.slice(2).map(Number)
  const problems = await survive(kills, seed)
  for (const problem of problems) console.log(problem)
  console.log(
    `${kills} kills (seed ${seed}): ${problems.length === 0 ? 'nothing lost' : `${problems.length} problems`}`,
  )
  process.exit(problems.length === 0 ? 0 : 1)
})
