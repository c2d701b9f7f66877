/*
 * Runs a script written by the agent over files of the session or of the workspace's skills, and
 * answers with the absolute path of the file that it wrote. The handler settles the output path
 * first, then the inputs, then runs the script under a time limit. A run counts as done only when
 * its exit code is 0 and the output file exists. Refused output names, failed runs and a missing
 * output are thrown as a Refusal, so the agent reads their text without the `failure` words in
 * front.
 */
import { cutText, wholeCharacters } from '@lumet/core/cut-text'
import { getWorkspaceSkillsPath } from '@lumet/shared/config/workspaces/workspace-paths'
import { isLink, isPathWithinDirectoryForCreation } from '@lumet/shared/utils/path-containment'
import { mkdirSync, rmSync, statSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import * as z from 'zod'
import { Refusal, sessionTool, successResponse } from '../session-tool'
import { resolveInputFiles } from './input-files'
import { runScript, type FinishedScript } from './run-script'
import { ScriptLanguage } from './script-runtime'

/**
 * The tool's description tells the agent of 30 seconds in fixed words, so the two must change
 * together. The message about a timeout is worked out from this number.
 */
const TRANSFORM_DATA_TIMEOUT_MS = 30_000
/**
 * Halved in `shortenError`, so it should stay even.
 */
const MAX_ERROR_CHARS = 2000
const MAX_STDOUT_CHARS = 500
const MAX_COMMAND_CHARS = 1000

export const transformData = sessionTool({
  name: 'transform_data',
  description: `Transform data files with a script into structured output for datatable or spreadsheet blocks, or extract HTML for html-preview blocks.

Use it for large data (20 rows or more), and for content that has to be decoded for a rich preview.

**Workflow:**
1. Call this tool with a script
2. Output a block whose \`"src"\` names the output file: JSON for datatable and spreadsheet, HTML for html-preview, PDF for pdf-preview, PNG for image-preview

**The script:**
- The input paths arrive as command-line arguments; the last argument is the output path
- Python: \`import sys; inputs, output = sys.argv[1:-1], sys.argv[-1]\`
- Node and Bun: \`const paths = process.argv.slice(2); const output = paths.pop()\`
- For datatable and spreadsheet, write JSON with \`title\`, \`columns\` and \`rows\`
- For html-preview, write any HTML file

**Security:** the script runs isolated, without API keys or credentials, with a 30-second timeout.`,
  inputSchema: z.object({
    language: ScriptLanguage.describe('Script runtime to use'),
    script: z
      .string()
      .describe(
        'Transform script source. Receives input file paths as command-line args, last arg is the output file path',
      ),
    inputFiles: z
      .array(z.string())
      .describe('Input file paths relative to session dir (e.g., "long_responses/stripe_txns.txt")'),
    outputFile: z
      .string()
      .describe('Output file name relative to session data/ dir; a new one for each result'),
  }),
  failure: 'Error running script',
  async handler(
    { sessionPath, dataPath, workspacePath, signal },
    { language, script, inputFiles, outputFile },
  ) {
    // Made before the link check below, which needs something to look at. A folder that exists
    // already is no error.
    mkdirSync(dataPath, { recursive: true })
    // An absolute outputFile replaces dataPath here, and ".." climbs out of it: "../plans/a.json"
    // under /s/data gives /s/plans/a.json. So the result is checked, not the name as given.
    const output = resolve(dataPath, outputFile)
    // The folder itself is tested too: if it were a link, a path inside it by name would be a file
    // somewhere else.
    if (isLink(dataPath) || !isPathWithinDirectoryForCreation(output, dataPath)) {
      throw new Refusal(`outputFile must be within the session data directory. Got: ${outputFile}`)
    }
    // Answers show their file as it is now: an earlier one would tell the figures of this.
    if (isFile(output))
      throw new Refusal(
        `${outputFile} is there already, and an earlier answer may show it. Choose another outputFile.`,
      )
    // The name may hold subfolders, as in "sales/may.json". They are made only once the path is
    // accepted, so a refused name leaves no folders behind.
    mkdirSync(dirname(output), { recursive: true })
    const inputs = resolveInputFiles(inputFiles, {
      sessionPath,
      folders: [sessionPath, getWorkspaceSkillsPath(workspacePath)],
      place: 'session or skills directory',
    })
    // The output path goes last, as the description promises: inputs a.csv and b.csv give the
    // arguments a.csv, b.csv, output. Without inputs, the output path is the only one.
    const run = await runScript(dataPath, {
      language,
      script,
      args: [...inputs, output],
      timeLimitMs: TRANSFORM_DATA_TIMEOUT_MS,
      signal,
    })
    // No result is told as a missing isolation backend. There is no second attempt without
    // isolation.
    if (!run) {
      throw new Refusal(
        'transform_data requires filesystem isolation in all permission modes, but no supported isolation backend is available on this platform/runtime.',
      )
    }
    const { text: printed } = run.stdout
    // Looked at before the file: a script can fail after writing half of its output, and that half
    // must not pass for a result.
    if (run.exitCode !== 0) {
      // The next try may take its name.
      if (isFile(output)) rmSync(output)
      throw new Refusal(describeFailure(run))
    }
    // A folder at that path counts as no output either. The answer shows what was printed, since a
    // script that prints its result instead of writing it ends up here with exit code 0.
    if (!isFile(output)) {
      throw new Refusal(
        `Script completed but output file was not created: ${outputFile}\n\nStdout: ${showStart(printed)}`,
      )
    }
    const { runtime, isolation } = run
    return successResponse(
      [
        `Output written to: ${output}`,
        `Runtime: ${runtime.command} (source: ${runtime.source})`,
        `Network isolation: enforced (${isolation.backend})`,
        `Filesystem isolation: enforced (${isolation.backend})`,
        '',
        'Use this absolute path as the "src" value in your datatable, spreadsheet, html-preview, pdf-preview, or image-preview block.',
        ...(printed.trim() ? ['', `Stdout:\n${showStart(printed)}`] : []),
      ].join('\n'),
    )
  },
})

/** Says where it is cut: a figure would else pass for a whole one. */
const showStart = (printed: string) =>
  printed.length > MAX_STDOUT_CHARS
    ? `${cutText(printed, MAX_STDOUT_CHARS)}\n[stdout truncated to ${MAX_STDOUT_CHARS} characters]`
    : printed

/** Node says first what went wrong, and Python last. */
function shortenError(text: string): string {
  if (text.length <= MAX_ERROR_CHARS) return text
  // Both ends are kept: of 5000 characters, about the first 1000 and the last 1000 stay, and the
  // 3000 between them give way to the mark. The mark comes on top of the limit.
  const half = MAX_ERROR_CHARS / 2
  return `${cutText(text, half)}\n[...]\n${text.slice(wholeCharacters(text, text.length - half))}`
}

/**
 * A missing path gives undefined instead of an error, and so false. Links are followed, so a link
 * to a file counts as a file and one that leads nowhere does not.
 */
const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false

function describeFailure({ exitCode, isTimedOut, stdout, stderr, isolation }: FinishedScript): string {
  const seconds = TRANSFORM_DATA_TIMEOUT_MS / 1000
  // A timeout comes first, because the script's own output need not mention it. After that stderr
  // is preferred, and stdout serves only when stderr is empty; `||` is needed for this, as `??`
  // would keep an empty text.
  const reason = isTimedOut
    ? `Script timed out after ${seconds}s and was killed`
    : stderr.text || stdout.text || 'Script exited with non-zero code'
  const { backend, command, args } = isolation
  return [
    `Script failed (exit code ${exitCode}):`,
    shortenError(reason),
    `Isolation: filesystem=enforced (${backend}), network=enforced (${backend})`,
    `Command: ${[command, ...args].join(' ').slice(0, MAX_COMMAND_CHARS)}`,
  ].join('\n')
}
