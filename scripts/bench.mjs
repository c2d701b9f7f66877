// Ratios measured side by side in one run, so that they mean something on any machine.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { ROOT, runScript, setUp } from './setup.mjs'

await runScript(async () => {
  const onLinux = process.platform === 'linux' ? ['screen', 'windowManager', 'sandbox'] : []
  await setUp(['ripgrep', 'browser', ...onLinux])
  // Imported only here, so that nothing of the build modules loads before `setUp` is done.
  const { buildChanged } = await import('./build.mjs')
  await buildChanged({ forTests: true })
  const { bundleNode } = await import('./bundle-node.mjs')
  const wanted = process.argv.slice(2)
  // `bench.mjs chat browser` runs those two, no argument runs the whole folder, and a name without
  // a file is passed over.
  const names = readdirSync(join(ROOT, 'scripts', 'bench'))
    .map((file) => file.replace(/\.ts$/, ''))
    .filter((name) => wanted.length === 0 || wanted.includes(name))
  await bundleNode(Object.fromEntries(names.map((name) => [name, `scripts/bench/${name}.ts`])), 'build/bench')
  let missed = 0
  for (const name of names) {
    const { bench } = await import(`../build/bench/${name}.mjs`)
    for (const { name: what, ratio, limit } of await bench()) {
      // A ratio equal to its limit still holds, while NaN counts as missed. One miss is enough for
      // exit code 1, but the remaining benches still run.
      const held = ratio <= limit
      if (!held) missed += 1
      console.log(`${held ? 'ok    ' : 'MISSED'} ${what}: ${ratio.toFixed(2)} (at most ${limit})`)
    }
  }
  process.exit(missed === 0 ? 0 : 1)
})
