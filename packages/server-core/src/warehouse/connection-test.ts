/*
 * Tries a data source by starting its tool server once with a temporary config and sending it two
 * queries. The first asks for the version and decides over success; the second lists the databases
 * and is optional. Failures come back as a result with an error text.
 */
import { isRecord } from '@lumet/core/is-record'
import type {
  TavrelConnectionTestResult,
  TavrelDataSourceConfig,
} from '@lumet/shared/warehouse/data-source-types'
import { withTestConfig } from './encrypted-config'
import { runOneShot, type SendRequest } from './one-shot-call'
import { buildTavrelMcpEnvForTest } from './server-launch'
import { textOfResult } from './tool-results'

const DATABASES =
  "SELECT datname FROM pg_database WHERE datallowconn = true AND has_database_privilege(datname, 'CONNECT') ORDER BY datname"

/** Some drivers tell of a failed connection in an answer without an error mark. */
function isDriverError(text: string): boolean {
  // Compared in lower case, since the marks are written so. 'Connection to server failed' matches
  // none of them, but is caught by its two words.
  const lower = text.toLowerCase()
  const marks = ['database connection error', 'fatal:', 'authentication failed', 'does not exist']
  return (
    marks.some((mark) => lower.includes(mark)) || (lower.includes('connection') && lower.includes('failed'))
  )
}

async function select(request: SendRequest, query: string) {
  return textOfResult(await request('tools/call', { name: 'execute_select_sql', arguments: { query } }))
}

function readDatabases(text: string): string[] | undefined {
  try {
    // Takes what lies between the first '[' and the last ']', as the answer may have words around
    // the rows. Without brackets the slice is empty, parsing throws and the list is left
    // undefined.
    const rows: unknown = JSON.parse(text.slice(text.indexOf('['), text.lastIndexOf(']') + 1))
    if (!Array.isArray(rows)) return undefined
    return rows.map((row) => (isRecord(row) && typeof row.datname === 'string' ? row.datname : ''))
  } catch {
    return undefined
  }
}

async function testOn(request: SendRequest): Promise<TavrelConnectionTestResult> {
  const version = await select(request, 'SELECT version()')
  if (version.isError || isDriverError(version.text)) {
    return { success: false, error: version.text.slice(0, 200) || 'Database connection failed' }
  }
  // The connection is proven by now, so a failure here only leaves the list out of the result.
  const list = await select(request, DATABASES).catch(() => undefined)
  const accessibleDatabases = list && !list.isError ? readDatabases(list.text) : undefined
  return { success: true, ...(accessibleDatabases && { accessibleDatabases }) }
}

/** Connects with the given input, which need not be stored yet. */
export function testTavrelConnection(input: TavrelDataSourceConfig): Promise<TavrelConnectionTestResult> {
  return withTestConfig(input, async (configPath) => {
    const options = {
      clientName: 'suite-test',
      env: buildTavrelMcpEnvForTest(configPath),
      timeoutMs: 30_000,
      timeoutText: 'Connection timeout (30s) — first run may need to download Python dependencies',
      errorLength: 200,
    }
    try {
      return await runOneShot(options, testOn)
    } catch (error) {
      // A timeout or a failed start is thrown by the run and becomes an ordinary answer here.
      return { success: false, error: (error as Error).message || 'Database connection failed' }
    }
  })
}
