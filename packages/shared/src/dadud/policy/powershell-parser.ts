/*
 * Turns a PowerShell command into a syntax tree by giving it to a bundled script, run by
 * powershell.exe, and reading the JSON that comes back. Any failure is thrown as an error with a
 * readable reason, so a caller never gets a partial tree.
 */
import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { getBundledAssetsDir } from '../../utils/shipped-resources'

/** A node of PowerShell's own syntax tree, with its properties under their own names. */
export interface PowerShellNode {
  /** The name of its class. */
  Type: string
  Text: string
  [property: string]: unknown
}

export const isNode = (value: unknown): value is PowerShellNode =>
  isRecord(value) && typeof value.Type === 'string'

const run = promisify(execFile)

/** Has the PowerShell that will run a command parse it first. Fails with the reason. */
export async function parsePowerShell(command: string): Promise<PowerShellNode> {
  const folder = getBundledAssetsDir('.')
  if (!folder) throw new Error('The PowerShell parser is missing')
  const script = join(folder, 'powershell-parser.ps1')
  const flags = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass']
  // The command is one argument of its own, not part of a shell line. More than ten seconds or 10
  // MiB of output ends in a rejection.
  const { stdout } = await run('powershell.exe', [...flags, '-File', script, '-Command', command], {
    timeout: 10_000,
    maxBuffer: 10 * 1024 * 1024,
    windowsHide: true,
  })
  return readParseResult(stdout)
}

export function readParseResult(output: string): PowerShellNode {
  let result: unknown
  try {
    result = JSON.parse(output)
  } catch (error) {
    throw new Error(`Failed to parse PowerShell output: ${errorText(error)}`)
  }
  const { ast, error, parseErrors } = isRecord(result) ? result : {}
  const messages = (Array.isArray(parseErrors) ? parseErrors : [parseErrors])
    .filter(isRecord)
    .map(({ Message: message }) => String(message))
  // Looked at before the tree, since a faulty command can come with one as well.
  if (messages.length > 0) throw new Error(messages.join('; '))
  if (!isNode(ast)) throw new Error(typeof error === 'string' ? error : 'Unknown parse error')
  return ast
}
