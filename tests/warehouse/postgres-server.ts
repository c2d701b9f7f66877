import { execFileSync, spawn } from 'node:child_process'
import { chmodSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { findFreePort } from '../free-port'

const PLACES = ['/usr/lib/postgresql', '/opt/homebrew/opt/postgresql/bin', '/usr/local/bin']

function findPrograms(): string {
  const folders = PLACES.filter((place) => existsSync(place)).flatMap((place) => [
    place,
    ...readdirSync(place).map((version) => join(place, version, 'bin')),
  ])
  const found = folders.find((folder) => existsSync(join(folder, 'initdb')))
  if (!found) throw new Error('PostgreSQL is not installed.')
  return found
}

async function untilItAnswers(ask: () => void): Promise<void> {
  for (const deadline = Date.now() + 20_000; ; await sleep(50)) {
    try {
      return ask()
    } catch (error) {
      if (Date.now() > deadline) throw error
    }
  }
}

/** A whole PostgreSQL server with sessions, locks and roles of its own, on a free port; gone after `close`. */
export async function startPostgres(): Promise<{
  port: number
  sql(text: string): string
  close(): Promise<void>
}> {
  const programs = findPrograms()
  const folder = mkdtempSync(join(tmpdir(), 'lumet-test-postgres-'))
  chmodSync(folder, 0o777)
  // The server refuses to run for root.
  const asUser = process.getuid?.() === 0 ? ['runuser', '-u', 'nobody', '--'] : []
  const run = (program: string, ...args: string[]) => {
    const [command = '', ...rest] = [...asUser, join(programs, program), ...args]
    return execFileSync(command, rest, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'pipe'], cwd: folder })
  }
  const data = join(folder, 'data')
  run('initdb', '-D', data, '-U', 'postgres', '-A', 'trust', '-E', 'UTF8', '--locale=C', '--no-sync')
  const port = await findFreePort()
  const options = [
    '-D',
    data,
    '-p',
    String(port),
    '-k',
    folder,
    '-c',
    'fsync=off',
    '-c',
    'listen_addresses=127.0.0.1',
    '-c',
    'max_prepared_transactions=1',
    '-c',
    'shared_preload_libraries=pg_stat_statements',
  ]
  const [command = '', ...rest] = [...asUser, join(programs, 'postgres'), ...options]
  const server = spawn(command, rest, { stdio: 'ignore', cwd: folder })
  const ended = new Promise((resolve) => server.on('exit', resolve))
  const sql = (text: string) =>
    run('psql', '-h', '127.0.0.1', '-p', String(port), '-U', 'postgres', '-XtAqc', text).trim()
  await untilItAnswers(() => sql('SELECT 1'))
  return {
    port,
    sql,
    async close() {
      run('pg_ctl', '-D', data, '-m', 'immediate', 'stop')
      await ended
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
