// Takes the icons of the gallery's sample turns from your own tools, and from the sources of a workspace if you name its folder:
//   node scripts/make-sample-icons.mjs [workspace folder]
import { readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { bundleNode } from './bundle-node.mjs'
import { ROOT, runScript } from './setup.mjs'

await runScript(async () => {
  await bundleNode({ 'sample-icons': 'scripts/sample-icons.ts' }, 'build/scripts')
  const { collectSampleIcons } = await import('../build/scripts/sample-icons.mjs')
  const file = join(ROOT, 'apps/desktop/renderer/playground/demos/turns/scripted/sample-icons.json')
  const [workspace] = process.argv.slice(2)
  const icons = collectSampleIcons(JSON.parse(readFileSync(file, 'utf8')), {
    toolIcons: join(homedir(), '.lumet-dadud', 'tool-icons'),
    sources: workspace && join(workspace, 'sources'),
  })
  writeFileSync(file, `${JSON.stringify(icons, null, 2)}\n`)
  console.log(`${Object.keys(icons).length} icons: ${Object.keys(icons).join(', ')}`)
})
