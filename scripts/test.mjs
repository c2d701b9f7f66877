// Everything that CI checks, side by side. A step's output is shown only when it failed.
import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join, relative } from 'node:path'
import { ROOT, runScript, setUp } from './setup.mjs'

/**
 * The second try writes to a file of its own, so the first run's counts and failures stay on disk.
 */
const REPORT = join(ROOT, 'build', 'test-report.json')
const SECOND_REPORT = join(ROOT, 'build', 'test-report-2.json')
/** More than a busy machine explains. */
const MOST_SECOND_TRIES = 8
const bin = (name) => join(ROOT, 'node_modules', '.bin', name)

/**
 * Dot output is for whoever reads the console, the JSON file for readReport. Whatever comes in
 * more goes last: further flags, or test files that narrow the run.
 */
const testStep = (name, report, ...more) => ({
  name,
  command: bin('vitest'),
  args: [
    'run',
    '--silent=passed-only',
    '--reporter=dot',
    '--reporter=json',
    `--outputFile.json=${report}`,
    ...more,
  ],
})

const STEPS = [
  { name: 'types', command: process.execPath, args: ['node_modules/typescript7/bin/tsc', '-p', '.'] },
  {
    name: 'lint',
    command: bin('eslint'),
    args: ['.', '--max-warnings=0', '--cache', '--cache-location', 'build/eslint-cache'],
  },
  { name: 'format', command: bin('prettier'), args: ['--check', '--log-level=warn', '.'] },
  { name: 'layers', command: bin('depcruise'), args: ['packages', 'apps', 'engine', 'engine-channels'] },
  testStep('tests', REPORT),
]

/**
 * Resolves to true or false and doesn't reject when a command fails, so Promise.all waits for the
 * other steps and they still print their results.
 */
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
    // A command that can't even start leaves its reason here, so it is printed below FAILED like
    // other output.
    child.on('error', (error) => collect(String(error)))
    child.on('close', (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1)
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name} (${seconds} s)`)
      if (code !== 0) console.log(output)
      resolve(code === 0)
    })
  })
}

/**
 * A missing or broken report counts as one failed test without a file name: nothing is tried
 * again, and the run fails.
 */
function readReport(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return { numPassedTests: 0, numFailedTests: 1, testResults: [] }
  }
}

function listFailed({ testResults }) {
  return testResults
    .filter(({ status }) => status === 'failed')
    .map(({ name }) => relative(ROOT, name).replaceAll('\\', '/'))
}

/**
 * Beside all other checks a test can fail for want of time. What failed runs once more with the machine to itself:
 * what fails twice has found something.
 */
async function tryFailedTestsAgain(files) {
  // Without file names vitest would run the whole suite, so an empty list has to stop here. Eight
  // files still get their second try, nine don't.
  if (files.length === 0 || files.length > MOST_SECOND_TRIES) return false
  console.log(`Once more, alone: ${files.join(', ')}`)
  return run(testStep('second try', SECOND_REPORT, '--maxWorkers=1', ...files))
}

await runScript(async () => {
  const onLinux = process.platform === 'linux' ? ['screen', 'windowManager', 'keyboard', 'sandbox'] : []
  await setUp(['ripgrep', 'browser', 'postgres', ...onLinux])
  const { buildChanged } = await import('./build.mjs')
  await buildChanged({ forTests: true })
  console.log('ok     build')
  mkdirSync(join(ROOT, 'build'), { recursive: true })
  // A report left from an earlier run would otherwise be read as this one's if vitest stopped
  // before writing.
  for (const report of [REPORT, SECOND_REPORT]) rmSync(report, { force: true })
  const results = await Promise.all(STEPS.map(run))
  const { numPassedTests, numFailedTests, ...report } = readReport(REPORT)
  // Runs parallel to STEPS and results, so the test step is found by name wherever it stands in
  // the list.
  const isTestStep = STEPS.map(({ name }) => name === 'tests')
  const isRestRight = results.every((isRight, i) => isRight || isTestStep[i])
  const failedFiles = listFailed(report)
  const areTestsRight = results[isTestStep.indexOf(true)] || (await tryFailedTestsAgain(failedFiles))
  // A test that fails now and then may have found something that goes wrong now and then.
  if (areTestsRight && failedFiles.length > 0)
    console.log(`Passed at the second try only: ${failedFiles.join(', ')}`)
  // With 198 passed and 2 failed, a good second try prints 200 passed, 0 failed. If vitest failed
  // without a failed test, at least 1 is still shown.
  const failed = areTestsRight ? 0 : Math.max(numFailedTests, 1)
  console.log(`${numPassedTests + numFailedTests - failed} passed, ${failed} failed`)
  // A run in which no test passed is a failure too, even when vitest itself reported success.
  process.exitCode = isRestRight && areTestsRight && numPassedTests > 0 ? 0 : 1
})
