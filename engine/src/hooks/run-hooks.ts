import { errorText } from '@lumet/core/error-text'
import type { DadudEvent } from '@lumet/shared/automations/automation-events'
import type { DadudEventInput } from '@lumet/shared/automations/matching/dadud-event-input'
import { getMatchValueForSdkInput } from '@lumet/shared/automations/matching/match-value'
import type { OrvanHookCommand, OrvanHookDefinition } from '@lumet/shared/dadud/core/engine-settings-types'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { describeFetchError } from '../http-fetch'
import { matchesAny } from '@lumet/shared/utils/match-patterns'
import type { EngineSession } from '../sessions/session'
import { listHooksInForce } from '../settings/core-settings'
import type { Settings } from '../settings/settings-file'
import { runHook } from './run-hook'

/** Hooks that run once a session, and have. */
const doneHooks = new WeakMap<EngineSession, Set<string>>()

function isDue(session: EngineSession, hook: OrvanHookCommand): boolean {
  if (!hook.once) return true
  const done = doneHooks.get(session) ?? new Set()
  doneHooks.set(session, done)
  const key = JSON.stringify(hook)
  return !done.has(key) && Boolean(done.add(key))
}

/**
 * A tool is known by the app's name, and by the engine's own, unless the expression says what shall not fit. Fails for
 * an invalid expression.
 */
function fits({ matcher }: OrvanHookDefinition, event: DadudEventInput, engineToolName?: string): boolean {
  if (!matcher || matcher === '*') return true
  const expression = new RegExp(matcher)
  if (matchesAny([expression], getMatchValueForSdkInput(event.hook_event_name, event))) return true
  return engineToolName !== undefined && !matcher.includes('(?!') && matchesAny([expression], engineToolName)
}

/** Runs the user's hooks for an event. Gives what the failed ones said, which is logged as well. */
export async function runHooks(
  session: EngineSession,
  name: DadudEvent,
  { engineToolName, ...fields }: Omit<DadudEventInput, 'hook_event_name'> & { engineToolName?: string } = {},
  signal: AbortSignal = new AbortController().signal,
): Promise<string[]> {
  // Titles and drafts are the app's business.
  if (session.scratch) return []
  try {
    await untilAnswering(session.cwd)
  } catch (error) {
    // It may have hooks of its own, which would have been against it.
    return [errorText(error)]
  }
  const event: DadudEventInput = { hook_event_name: name, ...fields }
  const failures: string[] = []

  async function run(hook: OrvanHookCommand, ownVariables?: Settings) {
    if (!isDue(session, hook)) return
    const running = runHook({ hook, event, cwd: session.cwd, signal, ownVariables }).catch(
      (error: unknown) => {
        if (signal.aborted) return
        const reason = describeFetchError(error)
        console.error(`A hook of ${name} failed: ${reason}`)
        if (!hook.async) failures.push(reason)
      },
    )
    if (!hook.async) await running
  }

  const definitions = listHooksInForce(session.cwd, name).filter((definition) => {
    try {
      return fits(definition, event, engineToolName)
    } catch {
      const problem = `A hook of ${name} has the invalid expression ${definition.matcher}`
      console.error(problem)
      // Nobody knows which calls it was to hold back, unless it never does.
      if (definition.hooks.some((hook) => !hook.async)) failures.push(problem)
      return false
    }
  })
  await Promise.all(
    definitions.map(async ({ hooks, sequential, ownVariables }) => {
      if (!sequential) return Promise.all(hooks.map((hook) => run(hook, ownVariables)))
      for (const hook of hooks) await run(hook, ownVariables)
    }),
  )
  return failures
}
