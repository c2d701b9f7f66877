// Everything that CI checks, side by side. A step's output is shown only when it failed.
import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { ROOT, runScript, setUp } from './setup.mjs'

const REPORT = join(ROOT, 'build', 'test-report.json')
const bin = (name) => join(ROOT, 'node_modules', '.bin', name)

const STEPS = [
  { name: 'types', command: process.execPath, args: ['node_modules/typescript7/bin/tsc', '-p', '.'] },
  { name: 'lint', command: bin('eslint'), args: ['.', '--cache', '--cache-location', 'build/eslint-cache'] },
  { name: 'format', command: bin('prettier'), args: ['--check', '--log-level=warn', '.'] },
  { name: 'layers', command: bin('depcruise'), args: ['packages', 'apps', 'engine', 'engine-channels'] },
  {
    name: 'tests',
    command: bin('vitest'),
    args: ['run', '--silent=passed-only', '--reporter=dot', '--reporter=json', `--outputFile.json=${REPORT}`],
  },
]

function run({ name, command, args }) {
  const started = Date.now()
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      cwd: ROOT,
      stdio: ['ignore', 'pipe', 'pipe'],
      shell: process.platform === 'win32',
    })
    let output = ''
    const collect = (chunk) => (output += chunk)
    child.stdout.on('data', collect)
    child.stderr.on('data', collect)
    child.on('error', (error) => collect(String(error)))
    child.on('close', (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1)
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name} (${seconds} s)`)
      if (code !== 0) console.log(output)
      resolve(code === 0)
    })
  })
}

function testCounts() {
  try {
    const report = JSON.parse(readFileSync(REPORT, 'utf8'))
    return { passed: report.numPassedTests, failed: report.numFailedTests }
  } catch {
    return { passed: 0, failed: 1 }
  }
}

await runScript(async () => {
  const onLinux = process.platform === 'linux' ? ['screen', 'windowManager', 'keyboard', 'sandbox'] : []
  setUp(['ripgrep', 'browser', 'postgres', ...onLinux])
  const { buildChanged } = await import('./build.mjs')
  await buildChanged({ forTests: true })
  console.log('ok     build')
  mkdirSync(join(ROOT, 'build'), { recursive: true })
  rmSync(REPORT, { force: true })
  const results = await Promise.all(STEPS.map(run))
  const { passed, failed } = testCounts()
  console.log(`${passed} passed, ${failed} failed`)
  process.exitCode = results.every(Boolean) && passed > 0 ? 0 : 1
})
