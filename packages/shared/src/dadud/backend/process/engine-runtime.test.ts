/*
 * Builds small trees of mostly empty files in a temporary folder and checks which path each lookup
 * picks from them. The app root is the folder `app` inside it, so whatever is put beside `app`
 * stands for things outside the app. The lookups read the environment at each call, which is why
 * the tests set variables directly and clear them after each test.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import {
  resolveBundledRuntimePath,
  resolveNodeRuntimePath,
  resolveOrvanCliPath,
  resolveRipgrepPath,
} from './engine-runtime'

let root: string
const savedPath = process.env.PATH

beforeEach(() => {
  root = realpathSync(mkdtempSync(join(tmpdir(), 'engine-runtime-')))
})

afterEach(() => {
  process.env.PATH = savedPath
  // A variable left behind would decide the next test's engine, since the override is looked at
  // before anything else.
  for (const name of ['ORVAN_CODE_CLI', 'ORVAN_CODE_PATH', 'ORVAN_CODE_ROOT']) delete process.env[name]
  rmSync(root, { recursive: true, force: true })
})

function put(path: string, text = '', mode = 0o644): string {
  const file = join(root, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text, { mode })
  return file
}

const host = (isPackaged: boolean) => ({ appRootPath: join(root, 'app'), isPackaged })

test('the first variable that is set decides, even when it leads nowhere', () => {
  const shipped = put('app/vendor/orvan-code/dist/cli.js')
  const other = put('other/dist/cli.js')

  // An empty value counts as unset, so the second variable decides. It names a folder, which is
  // searched for a built file and gives `other/dist/cli.js`.
  process.env.ORVAN_CODE_CLI = ''
  process.env.ORVAN_CODE_PATH = join(root, 'other')
  expect(resolveOrvanCliPath(host(true))).toBe(other)

  // ORVAN_CODE_PATH still names a good folder but is not tried: the missing file ends the
  // override, and the lookup goes on to the shipped engine.
  process.env.ORVAN_CODE_CLI = join(root, 'missing.js')
  expect(resolveOrvanCliPath(host(true))).toBe(shipped)
})

test('a packaged app finds only what it ships', () => {
  put('app/node_modules/@orvan-code/orvan-code/dist/cli.js')
  put('bin/orvan', '', 0o755)
  put('bin/rg', '', 0o755)
  put('bin/bun', '', 0o755)
  // Nobody can look into a folder that leads to itself, as into one of another user.
  symlinkSync(join(root, 'loop'), join(root, 'loop'))
  process.env.PATH = [join(root, 'loop'), join(root, 'bin')].join(delimiter)

  expect(resolveOrvanCliPath(host(true))).toBeUndefined()
  expect(resolveRipgrepPath(host(true))).toBeUndefined()
  expect(resolveBundledRuntimePath(host(true))).toBeUndefined()
  // The same tree gives these two to a run that is not packaged, so the blanks above come from
  // `isPackaged` and not from the looping folder.
  expect(resolveRipgrepPath(host(false))).toBe(join(root, 'bin/rg'))
  expect(resolveBundledRuntimePath(host(false))).toBe(join(root, 'bin/bun'))
})

test('a source checkout that is not built hides every other engine', () => {
  put('app/vendor/orvan-code/dist/cli.js')
  // The name in the manifest alone makes the parent of `app` a checkout. With nothing built there,
  // the lookup ends before the vendored engine gets its turn.
  put('package.json', '{"name":"@orvan-code/orvan-code"}')
  expect(resolveOrvanCliPath(host(false))).toBeUndefined()

  const built = put('dist/cli.js')
  expect(resolveOrvanCliPath(host(false))).toBe(built)
})

test('a development run also looks at installed packages and the search path', () => {
  process.env.PATH = join(root, 'bin')
  const command = put('bin/orvan', '', 0o755)
  expect(resolveOrvanCliPath(host(false))).toBe(command)

  const installed = put('node_modules/@orvan-code/orvan-code/cli.js')
  expect(resolveOrvanCliPath(host(false))).toBe(installed)
})

test('the script runtime is the named one, else the shipped one', () => {
  // Plain files will do here, because the lookup asks only whether a path exists, not whether it
  // can be executed.
  const shipped = put('app/vendor/node/bin/node')
  const named = put('my/node')
  expect(resolveNodeRuntimePath({ ...host(true), nodeRuntimePath: join(root, 'missing') })).toBe(shipped)
  expect(resolveNodeRuntimePath({ ...host(true), nodeRuntimePath: named })).toBe(named)
})
