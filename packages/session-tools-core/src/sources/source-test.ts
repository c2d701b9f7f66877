/*
 * Checks one source of a workspace from its config to its live connection, reports on it in
 * Markdown, and may then enable the source and bring it into the running session. The handler
 * gathers the schema errors, the sign-in state and the connection outcome first, and lays them out
 * in a fixed order of sections afterwards. Schema errors or a failed connection make the whole
 * result an error and rule out enabling and activation. The outcome is noted in the config in
 * either case, and the verdict is drawn last from the finished report.
 */
import { DOC_REFS } from '@lumet/shared/config/shipped/shipped-guides'
import { validateSourceConfig } from '@lumet/shared/config/validation/validate-source'
import type { ValidationIssue } from '@lumet/shared/config/validation/validation-types'
import { saveSourceConfig } from '@lumet/shared/sources/save-source'
import { loadSource, loadSourceConfig } from '@lumet/shared/sources/source-folders'
import { getSourcePath } from '@lumet/shared/sources/source-paths'
import { SOURCE_SLUG_REGEX } from '@lumet/shared/sources/source-slug'
import { existsSync } from 'node:fs'
import * as z from 'zod'
import { Refusal, sessionTool, type SessionToolContext } from '../session-tool'
import { checkCompleteness, checkIcon } from './check-completeness'
import { checkSignIn, type SignInCheck } from './check-sign-in'
import type { ConnectionOutcome } from './connection-outcome'
import { testConnection } from './test-connection'

export const sourceTest = sessionTool({
  name: 'source_test',
  description: `Validate, test and activate a source.

**What it does, in order:**
1. Schema validation of config.json
2. Icon: whether the source has one
3. Completeness: warns of a missing guide.md, icon or tagline
4. Connection test
5. Authentication status
6. Auto-enable: sets \`enabled: true\` in the config when needed, and activates the source in the running session, so that its tools are there without a restart

With \`autoEnable: false\` the source is neither enabled nor activated; the result of the test is still noted in its config.

**Reference:** ${DOC_REFS.sources}`,
  inputSchema: z.object({
    sourceSlug: z.string().describe('The slug of the source to test'),
    autoEnable: z
      .boolean()
      .optional()
      .describe(
        'Automatically enable and activate the source in the current session on successful validation. Defaults to true.',
      ),
  }),
  failure: 'Source test failed',
  async handler(context, { sourceSlug, autoEnable = true }) {
    const { workspacePath } = context
    // The pattern is tested first, so a slug that does not match it never gets as far as a path or
    // the file system.
    if (!SOURCE_SLUG_REGEX.test(sourceSlug) || !existsSync(getSourcePath(workspacePath, sourceSlug))) {
      throw new Refusal(`Source '${sourceSlug}' not found in workspace.`)
    }
    const source = loadSource(workspacePath, sourceSlug)
    if (!source) throw new Refusal(`Failed to load source config for '${sourceSlug}'.`)

    // Schema errors do not end the run: the connection is still tested, so that one report shows
    // both kinds of trouble.
    const schemaErrors = validateSourceConfig(source.config).errors
    // First: a token that has run out is renewed by it.
    const signIn = await checkSignIn(source)
    // Any sign-in state but `valid` counts as having no credential.
    const connection = await testConnection(source, signIn.state === 'valid')
    const report = [
      ...['## Schema Validation', ...describeSchema(schemaErrors)],
      ...['', '## Icon Status', ...checkIcon(source)],
      ...['', '## Completeness Check', ...checkCompleteness(source)],
      ...['', '## Connection Test', ...connection.lines],
      ...['', '## Authentication', ...signIn.lines],
    ]
    // Findings about the icon, completeness or sign-in do not count here, so a source without an
    // icon can still be enabled.
    const hasError = schemaErrors.length > 0 || connection.status === 'failed'
    const isToEnable = autoEnable && !hasError
    report.push(...noteResult(workspacePath, sourceSlug, { connection, signIn, isToEnable }))
    // A folder is read by the agent's own tools, and brings none.
    const hasTools = source.config.type !== 'local'
    if (isToEnable && hasTools) report.push(...(await activate(context, sourceSlug)))
    // Has to come after all other lines: the verdict searches the report for warnings, and those
    // of saving and activation count too.
    report.push('', '---', describeVerdict(report, hasError))
    return { content: report.join('\n'), isError: hasError }
  },
})

function describeSchema(errors: ValidationIssue[]): string[] {
  if (errors.length === 0) return ['✓ Config schema valid']
  return ['✗ Config schema invalid:', ...errors.map(({ path, message }) => `  - ${path}: ${message}`)]
}

function describeVerdict(report: string[], hasError: boolean): string {
  if (hasError) return '**Result: ✗ Validation failed with errors**'
  // Only a line that begins with the sign counts, not an indented one. A failed activation, for
  // example, adds such a line and turns "passed" into "passed with warnings".
  const hasWarning = report.some((line) => line.startsWith('⚠'))
  return hasWarning ? '**Result: ⚠ Validation passed with warnings**' : '**Result: ✓ Validation passed**'
}

/** Changes its own fields only, in the configuration as it stands by now: the test may have taken long. */
function noteResult(
  workspacePath: string,
  slug: string,
  result: { connection: ConnectionOutcome; signIn: SignInCheck; isToEnable: boolean },
): string[] {
  const { connection, signIn, isToEnable } = result
  try {
    const config = loadSourceConfig(workspacePath, slug)
    if (!config) throw new Error('the config can no longer be read')
    // A sign-in that is missing outranks a connection that did not fail, so the config says
    // `needs_auth` even though the server answered. A failed connection keeps its own status and
    // error.
    const needsSignIn = signIn.state === 'missing' && connection.status !== 'failed'
    // Only an explicit `false` is flipped. A config without the field stays without it, and no
    // line about enabling is reported.
    const isFlipped = isToEnable && config.enabled === false
    // The order of the spreads matters: the stored fields come first, so that the new ones replace
    // them.
    saveSourceConfig(workspacePath, {
      ...config,
      lastTestedAt: Date.now(),
      connectionStatus: needsSignIn ? 'needs_auth' : connection.status,
      // Why the sign-in was lost has been noted there.
      connectionError: needsSignIn ? config.connectionError : connection.error,
      ...(isFlipped && { enabled: true }),
    })
    const enabled = isFlipped ? ['✓ Source auto-enabled in config'] : []
    return ['', '_Config updated with test results._', ...enabled]
  } catch (error) {
    // A failed save becomes a warning line instead of an exception, so the test's findings still
    // reach the caller and `isError` stays as it was.
    return ['', `⚠ Config could not be updated with test results: ${(error as Error).message}`]
  }
}

async function activate({ callbacks }: SessionToolContext, slug: string): Promise<string[]> {
  // Where the session offers no activation, the report says nothing of it.
  if (!callbacks.activateSourceInSessionFn) return []
  const advice = 'Restart session to load tools.'
  try {
    const result = await callbacks.activateSourceInSessionFn(slug)
    if (!result.ok) return [`⚠ Config updated, but session activation failed: ${result.reason}. ${advice}`]
    return result.availability === 'now'
      ? ['✓ Source is active in this session: its tools are available']
      : ['✓ Source activated — the current turn will auto-restart with tools available']
  } catch (error) {
    // Caught here so that a throwing callback costs only the activation, and not the report built
    // so far.
    return [`⚠ Config updated, but session activation threw: ${(error as Error).message}. ${advice}`]
  }
}
