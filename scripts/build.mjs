// Builds what changed since the last build. Each target names its sources and what it makes of them.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { lockBuild } from './build-lock.mjs'
import { retireParts } from './retire-parts.mjs'
import { ROOT, runScript } from './setup.mjs'
import { SetupError } from './system-tools.mjs'

const THIS_FILE = fileURLToPath(import.meta.url)
const STAMPS = join(ROOT, 'build', 'stamps')
const SOURCE_FILE = /\.(ts|tsx|mjs|js|cjs|json|css|html|py|toml|md|svg|png)$/

/** Pages that are open will still ask for theirs. */
function keepParts(from, to) {
  const written = readdirSync(to)
  if (existsSync(from)) cpSync(from, to, { recursive: true, force: false, preserveTimestamps: true })
  retireParts(to, written)
}

/** Builds the pages aside: somebody may be looking at the present ones. */
async function buildPages(name, mode) {
  const { build } = await import('vite')
  const pages = join(ROOT, 'build', name)
  const [next, last] = [`${pages}-next`, `${pages}-last`]
  // What a build has left that was stopped.
  for (const folder of [next, last]) rmSync(folder, { recursive: true, force: true })
  const configFile = join(ROOT, 'apps/desktop/vite.config.ts')
  await build({ configFile, mode, logLevel: 'warn', build: { outDir: next } })
  keepParts(join(pages, 'assets'), join(next, 'assets'))
  // To remove them takes a while, in which an open page could not load its next part.
  if (existsSync(pages)) renameSync(pages, last)
  renameSync(next, pages)
  rmSync(last, { recursive: true, force: true })
}

const TARGETS = [
  {
    name: 'engine',
    sources: ['engine', 'engine-channels', 'packages/core', 'packages/shared'],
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
      const workers = {
        'document-worker': 'packages/server-core/src/services/documents/document-worker.ts',
        'bridge-mcp-server': 'packages/server-core/src/api-bridge/main.ts',
        'whatsapp-worker': 'packages/whatsapp-worker/src/main.ts',
        'diagram-worker': 'packages/session-tools-core/src/validation/diagram-worker.ts',
      }
      const written = await Promise.all([
        bundleNode(programs, 'build/main', { withLibraries: true }),
        bundleNode(workers, 'build/main'),
      ])
      retireParts(
        join(ROOT, 'build', 'main'),
        written.flat().map((path) => basename(path)),
      )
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
    sources: ['apps/desktop', 'packages'],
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
    run: () => buildPages('pages', 'production'),
  },
  {
    name: 'gallery',
    forTests: true,
    sources: ['apps/desktop', 'packages', 'resources'],
    output: 'build/gallery/playground.html',
    run: () => buildPages('gallery', 'gallery'),
  },
]

/** Folders read already: targets share most of them. */
const folderStamps = new Map()

function folderStamp(folder) {
  const known = folderStamps.get(folder)
  if (known) return known
  let lines = ''
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const { name } = entry
    if (['node_modules', 'dist', '__pycache__'].includes(name) || name.includes('.test.')) continue
    const path = `${folder}/${name}`
    if (entry.isDirectory()) lines += `${name}/${folderStamp(path)}\n`
    else if (SOURCE_FILE.test(name)) {
      const { size, mtimeMs } = statSync(path)
      lines += `${name}:${size}:${mtimeMs}\n`
    }
  }
  const stamp = createHash('sha256').update(lines).digest('hex')
  folderStamps.set(folder, stamp)
  return stamp
}

let packagesStamp

function sourcesStamp(target) {
  packagesStamp ??= createHash('sha256')
    .update(readFileSync(join(ROOT, 'package-lock.json')))
    .digest('hex')
  const hash = createHash('sha256').update(packagesStamp)
  for (const folder of [...target.sources, 'scripts']) hash.update(folderStamp(join(ROOT, folder)))
  hash.update(JSON.stringify([process.env.LUMET_BRAND, process.env.LUMET_TARGET_PLATFORM]))
  return hash.digest('hex')
}

function isOutdated(target) {
  const stampFile = join(STAMPS, target.name)
  return !(
    existsSync(join(ROOT, target.output)) &&
    existsSync(stampFile) &&
    readFileSync(stampFile, 'utf8') === sourcesStamp(target)
  )
}

async function buildTarget(target) {
  const stamp = sourcesStamp(target)
  const stampFile = join(STAMPS, target.name)
  mkdirSync(STAMPS, { recursive: true })
  // A build that is stopped leaves half of its files.
  rmSync(stampFile, { force: true })
  await target.run()
  writeFileSync(stampFile, stamp)
}

/** Builds the app, or only the named parts of it; for the tests, also what only they and developers look at. */
export async function buildChanged({ forTests = false, only } = {}) {
  const wanted = TARGETS.filter(({ name, forTests: isForTests }) =>
    only ? only.includes(name) : forTests || !isForTests,
  )
  const names = wanted.filter(isOutdated).map((target) => target.name)
  if (names.length === 0) return
  console.error('Building the app …')
  // Apart from the app, which would carry the bundlers along for as long as it runs.
  const build = spawn(process.execPath, [THIS_FILE, ...names], {
    stdio: 'inherit',
    // Tests have another one, and with it the pages would carry the slow React of developers, also into the app.
    env: { ...process.env, NODE_ENV: 'production' },
  })
  const [code] = await once(build, 'exit')
  if (code !== 0) throw new SetupError('The app could not be built; the reasons stand above.')
}

if (process.argv[1] === THIS_FILE) {
  await runScript(async () => {
    const unlock = await lockBuild(join(ROOT, 'build', 'lock'))
    try {
      const wanted = TARGETS.filter(({ name }) => process.argv.includes(name))
      // The build before this one may have made them meanwhile.
      await Promise.all(wanted.filter(isOutdated).map(buildTarget))
    } finally {
      unlock()
    }
  })
}
