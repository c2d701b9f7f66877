/*
 * Offers the agent a tool that runs a short inline script in isolation and reports the outcome as
 * text. The handler resolves the input files, prepares the data folder, hands over to runScript
 * and formats what comes back. Nothing runs when an input file is refused or when no isolation is
 * available. The two limits below feed the schema, the description and the handler alike.
 */
import { mkdirSync } from 'node:fs'
import * as z from 'zod'
import { errorResponse, Refusal, sessionTool, successResponse } from '../session-tool'
import { resolveInputFiles } from './input-files'
import type { CapturedText } from './run-isolated'
import { MAX_OUTPUT_CHARS, runScript } from './run-script'
import { ScriptLanguage } from './script-runtime'

const DEFAULT_TIMEOUT_MS = 5000
/**
 * Enforced by the schema, so a larger value is rejected as invalid input and not lowered to this.
 */
const MAX_TIMEOUT_MS = 15_000

export const scriptSandbox = sessionTool({
  name: 'script_sandbox',
  description: `Run a short script in a sandboxed subprocess with network isolation.

Use it for quick diagnostics that Plan mode's strict Bash parsing blocks.

**Behavior:**
- The script runs from a temporary file
- It returns stdout, stderr, the exit code, the duration and whether it timed out
- It takes optional input files and stdin
- Enforced network and filesystem isolation is required; without it the run is refused

**Safety:**
- Credential environment variables are removed
- Input files come from the current session's folder, and the script writes into its data folder only
- The time limit is ${DEFAULT_TIMEOUT_MS} ms by default, and at most ${MAX_TIMEOUT_MS} ms
- Isolation is required in every permission mode`,
  inputSchema: z.object({
    language: ScriptLanguage.describe('Script runtime to use'),
    script: z.string().describe('Inline script source to run in a sandboxed subprocess'),
    inputFiles: z.array(z.string()).optional().describe('Input file paths relative to session dir'),
    stdin: z.string().optional().describe("Payload written to the script's stdin"),
    timeoutMs: z
      .number()
      .min(1)
      .max(MAX_TIMEOUT_MS)
      .optional()
      .describe(`Optional timeout in milliseconds (default ${DEFAULT_TIMEOUT_MS}, max ${MAX_TIMEOUT_MS}).`),
  }),
  failure: 'Error running sandboxed script',
  async handler({ sessionPath, dataPath, signal }, { language, script, inputFiles = [], stdin, timeoutMs }) {
    const folders = { sessionPath, folders: [sessionPath], place: 'session directory' }
    // The resolved paths become the script's arguments in the given order; Node code finds them
    // from process.argv[2] on.
    const args = resolveInputFiles(inputFiles, folders)
    // Needed before the run: the folder is the script's working directory and the one that
    // isolation opens for writing.
    mkdirSync(dataPath, { recursive: true })
    const timeLimitMs = timeoutMs ?? DEFAULT_TIMEOUT_MS
    const run = await runScript(dataPath, { language, script, args, stdin, timeLimitMs, signal })
    // Undefined means that no isolation was found and the script was not started, which is
    // different from a run that failed.
    if (!run) {
      throw new Refusal(
        'script_sandbox requires filesystem isolation in all permission modes, but no supported isolation backend is available on this platform/runtime.',
      )
    }
    const { exitCode, durationMs, isTimedOut, runtime, isolation, stdout, stderr } = run
    // The isolation lines can be fixed text because a run without isolation has been refused
    // above.
    const report = [
      `exitCode: ${exitCode}`,
      `durationMs: ${durationMs}`,
      `timedOut: ${isTimedOut}`,
      'isolationPolicy: required-in-all-modes',
      `runtime: ${runtime.command} (source: ${runtime.source})`,
      'networkIsolation: enforced',
      `networkBackend: ${isolation.backend}`,
      'filesystemIsolation: enforced',
      `filesystemBackend: ${isolation.backend}`,
      ...describeOutput('stdout', stdout),
      ...describeOutput('stderr', stderr),
    ].join('\n')
    // A killed script has the exit code null, so a timeout is reported as an error too, still with
    // the output it had produced.
    return exitCode === 0 ? successResponse(report) : errorResponse(report)
  },
})

function describeOutput(name: string, { text, isCut }: CapturedText): string[] {
  // An empty stream gets no heading at all, which keeps the report short.
  if (!text) return []
  // The text was already cut by runIsolated to the same MAX_OUTPUT_CHARS; this only says so. The
  // leading line break sets the note apart from the output.
  const note = isCut ? [`\n[${name} truncated to ${MAX_OUTPUT_CHARS} characters]`] : []
  return ['', `${name}:`, text, ...note]
}
