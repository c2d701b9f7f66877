// Builds what changed since the last build. Each target names its sources and what it makes of them.
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { ROOT } from './setup.mjs'

const STAMPS = join(ROOT, 'build', 'stamps')
const SOURCE_FILE = /\.(ts|tsx|mjs|js|cjs|json|css|html|py|toml|md|svg|png)$/

const TARGETS = [
  {
    name: 'engine',
    sources: ['engine', 'packages/core', 'packages/shared'],
    output: 'vendor/orvan-code/dist/cli.js',
    run: async () => (await import('../engine/build.mjs')).build(),
  },
  {
    name: 'server',
    sources: ['apps/desktop', 'packages'],
    output: 'build/main/desktop.mjs',
    run: async () => {
      const { bundleNode } = await import('./bundle-node.mjs')
      const programs = { desktop: 'apps/desktop/main/desktop.ts', headless: 'apps/desktop/main/headless.ts' }
      const worker = 'packages/server-core/src/services/documents/document-worker.ts'
      // Parts of programs are named by their content: old ones would pile up.
      rmSync(join(ROOT, 'build', 'main'), { recursive: true, force: true })
      await Promise.all([
        bundleNode(programs, 'build/main', { withLibraries: true }),
        bundleNode({ 'document-worker': worker }, 'build/main'),
      ])
    },
  },
  {
    name: 'resources',
    sources: ['resources'],
    output: 'build/resources',
    run: async () => (await import('./copy-resources.mjs')).copyResources(),
  },
  {
    name: 'bridge',
    sources: ['apps/desktop/bridge', 'apps/desktop/shell/page', 'packages'],
    output: 'build/bridge/bootstrap.js',
    run: async () =>
      (await import('./bundle-page-script.mjs')).bundlePageScript(
        'apps/desktop/bridge/bootstrap.ts',
        'build/bridge/bootstrap.js',
      ),
  },
  {
    name: 'pages',
    sources: ['apps/desktop', 'packages', 'resources'],
    output: 'build/pages/index.html',
    run: async () => {
      const { build } = await import('vite')
      const pages = join(ROOT, 'build', 'pages')
      // Built aside: somebody may be looking at the present ones.
      const next = `${pages}-${process.pid}`
      try {
        const configFile = join(ROOT, 'apps/desktop/vite.config.ts')
        await build({ configFile, logLevel: 'warn', build: { outDir: next } })
        rmSync(pages, { recursive: true, force: true })
        renameSync(next, pages)
      } finally {
        rmSync(next, { recursive: true, force: true })
      }
    },
  },
]

function addFolder(hash, folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (entry.name === 'node_modules' || entry.name === 'dist' || entry.name.includes('.test.')) continue
    const path = join(folder, entry.name)
    if (entry.isDirectory()) addFolder(hash, path)
    else if (SOURCE_FILE.test(entry.name)) {
      const { size, mtimeMs } = statSync(path)
      hash.update(`${path}:${size}:${mtimeMs}\n`)
    }
  }
}

function sourcesStamp(target) {
  const hash = createHash('sha256')
  for (const folder of [...target.sources, 'scripts']) addFolder(hash, join(ROOT, folder))
  hash.update(readFileSync(join(ROOT, 'package-lock.json')))
  hash.update(JSON.stringify([process.env.LUMET_BRAND, process.env.LUMET_TARGET_PLATFORM]))
  return hash.digest('hex')
}

async function buildTarget(target) {
  const stampFile = join(STAMPS, target.name)
  const stamp = sourcesStamp(target)
  const upToDate =
    existsSync(join(ROOT, target.output)) &&
    existsSync(stampFile) &&
    readFileSync(stampFile, 'utf8') === stamp
  if (upToDate) return
  await target.run()
  writeFileSync(stampFile, stamp)
}

export async function buildChanged() {
  mkdirSync(STAMPS, { recursive: true })
  await Promise.all(TARGETS.map(buildTarget))
}
