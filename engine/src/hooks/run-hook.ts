import { fetchFollowing } from '@lumet/shared/utils/fetch-following'
import { readLimited } from '@lumet/shared/utils/read-limited'
import { withTimeLimit } from '@lumet/core/time-limit'
import type { DadudEventInput } from '@lumet/shared/automations/matching/dadud-event-input'
import type { OrvanHookCommand } from '@lumet/shared/dadud/core/engine-settings-types'
import { fetchUrl } from '../http-fetch'
import type { Settings } from '../settings/settings-file'
import { expandVariables, variableReader } from '../settings/variables'
import { runProgram } from '../tools/run-program'
import { shellCall } from '../tools/run-shell-command'

const DEFAULT_TIMEOUT_MS = 60_000

export interface HookRun {
  hook: OrvanHookCommand
  event: DadudEventInput
  cwd: string
  signal: AbortSignal
  /** Of the settings in which the hook stands, before the user's. */
  ownVariables?: Settings
}

const timeoutOf = ({ timeout }: OrvanHookCommand) => (timeout && timeout > 0 ? timeout : DEFAULT_TIMEOUT_MS)

async function runCommand({ hook, event, cwd, signal }: HookRun): Promise<void> {
  const { output, exitCode, isTimedOut } = await runProgram({
    ...shellCall(hook.command ?? ''),
    cwd,
    env: { ...process.env, ...hook.env, ORVAN_PROJECT_DIR: cwd },
    input: JSON.stringify(event),
    signal,
    timeoutMs: timeoutOf(hook),
  })
  if (isTimedOut) throw new Error(`${output}\n\nThe hook took longer than ${timeoutOf(hook)} ms.`.trim())
  if (exitCode !== 0) throw new Error(output.trim() || `The hook ended with exit code ${exitCode ?? 'none'}.`)
}

async function callAddress({ hook, event, signal, ownVariables }: HookRun): Promise<void> {
  const { url = '', headers, allowedEnvVars = [] } = hook
  const valueOf = variableReader(ownVariables)
  await withTimeLimit(timeoutOf(hook), signal, async (limited) => {
    const request = {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        // A hook's address may be a stranger's; it learns no more than the user allowed.
        ...expandVariables(headers, (name) => (allowedEnvVars.includes(name) ? valueOf(name) : undefined)),
      },
      body: JSON.stringify(event),
      signal: limited,
    }
    const response = await fetchFollowing(url, request, (name) => name === 'content-type', fetchUrl)
    // It is done at the end of its answer, whose words count only when it is against something.
    if (response.ok) return response.body?.pipeTo(new WritableStream())
    const answer = await readLimited(response).catch(() => '')
    throw new Error(answer.toString().trim() || `The hook answered ${response.status}.`)
  })
}

/** Fails with what the hook said when it failed. */
export function runHook(run: HookRun): Promise<void> {
  return run.hook.type === 'http' ? callAddress(run) : runCommand(run)
}
