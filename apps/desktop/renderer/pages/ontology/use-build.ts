/*
 * Runs an ontology build in an agent's session and follows it to its end. `build` starts the
 * workflow for a first build, while `buildRemaining` prompts a session for the missing tables.
 * When a followed session ends, `goOn` either stops or has `completeRound` count the tables, ask
 * `planNextRound` and perhaps prompt the same session again. The loop's phase and the timer live
 * in refs shared by these functions, and `stop` resets both.
 */
import { errorText } from '@lumet/core/error-text'
import { useStore } from 'jotai'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { useRunningWorkflow } from '@/components/ontology/use-running-workflow'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useSessionRun, type RunEnd } from '@/hooks/use-session-run'
import { forgetKeptSession, keepSession, readKeptSession } from '@/lib/sessions/kept-sessions'
import { IDLE, planNextRound } from './build-loop'
import { composeContinuePrompt } from './continue-prompt'
import type { useCompleteness } from './use-completeness'
import type { TellProgress } from './use-progress'

const TIMEOUT = 30 * 60_000

export interface BuildContext {
  workspaceId: string
  dataSourceId: string
  database: string
  tell: TellProgress
  check: ReturnType<typeof useCompleteness>['check']
  /** Loads again what the build may have changed. */
  onChange: () => void
}

/** Has an agent build the graph, and then add what it left out, until no table is missing. */
export function useBuild({ workspaceId, dataSourceId, database, tell, check, onChange }: BuildContext) {
  // Names this workspace, data source and database in the store of kept sessions. As a JSON array
  // the three parts can't run into one another.
  const purpose = JSON.stringify([workspaceId, dataSourceId, database])
  const store = useStore()
  const { onCreateSession } = useAppShellContext()
  const [isWorking, setIsWorking] = useState(false)
  // A ref, not state, because the session's callbacks must read the phase as it is now, and a
  // change of it needs no new render.
  const loop = useRef(IDLE)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const run = useSessionRun({
    onEvent: (event) => {
      if (event.type === 'tool_start') {
        // Start and result carry the same `toolUseId`, so the result settles the row that the
        // start opened.
        tell.row(event.toolUseId, 'running', event.toolDisplayName ?? event.toolName)
      } else if (event.type === 'tool_result') {
        tell.row(event.toolUseId, event.isError ? 'error' : 'done', event.toolName)
      } else if (event.type === 'text_complete' && event.text) tell.text(event.text)
    },
    onEnd: (end) => void goOn(end),
  })

  // Every way out ends here. With `forget` the session is also dropped as the builder, so the next
  // `buildRemaining` creates a new one; without it that session can be prompted again.
  function stop({ forget = false } = {}) {
    clearTimeout(timer.current)
    if (forget) forgetKeptSession(purpose)
    run.leave()
    loop.current = IDLE
    setIsWorking(false)
  }

  function startTimer(message: string, forget: boolean) {
    clearTimeout(timer.current)
    timer.current = setTimeout(() => {
      stop({ forget })
      tell.fail(message)
    }, TIMEOUT)
  }

  async function sendContinue(sessionId: string): Promise<void> {
    // Its chat may have been given another one, and it writes where it is.
    await window.desktopApi.setSessionDataSource(workspaceId, sessionId, dataSourceId, database || undefined)
    // Following begins before the message is sent, so the first events of the answer are not
    // missed.
    run.follow(sessionId)
    await window.desktopApi.sendMessage(sessionId, composeContinuePrompt(database))
  }

  async function goOn({ error, wasInterrupted }: RunEnd): Promise<void> {
    clearTimeout(timer.current)
    // Idle here means a session that was picked up while running. Its round is unknown, so its end
    // only loads the results again and no prompt follows.
    const wasIdle = loop.current.phase === 'idle'
    if (error || wasInterrupted || wasIdle) {
      // An interrupted session stays kept, since it can still take prompts; a failed one does not.
      stop({ forget: Boolean(error) || wasIdle })
      if (error) tell.fail(error)
      return onChange()
    }
    try {
      await completeRound()
    } catch (failure) {
      stop({ forget: true })
      tell.fail(errorText(failure))
      onChange()
    }
  }

  async function completeRound(): Promise<void> {
    tell.row('check', 'running', '检查完整性...')
    // Counted afresh after each round rather than taken from what the agent says. With 5 tables
    // and 4 done, 1 remains, and `phase2` leads to iteration 1 of the loop.
    const { total, done } = await check()
    tell.row('check', 'done', `${done}/${total} 已构建`)
    const sessionId = run.getSessionId()
    // The page has been left meanwhile.
    if (!sessionId) return
    const remaining = total - done
    const next = planNextRound(loop.current, remaining)
    if (next === 'done' || next === 'limit') {
      if (next === 'limit') {
        // After `phase1` neither closing row is written, because that round ends as `done` even
        // with tables left, and the row with the count already tells how many.
        tell.row('done', 'error', `达到最大轮次,还剩 ${remaining} 张表,可点击 Build 继续`)
      } else if (loop.current.phase !== 'phase1') {
        tell.row('done', 'done', `全量构建完成! ${total}/${total}`)
      }
      stop()
      return onChange()
    }
    // Set before the prompt goes out, since the end of the next round is judged by it.
    loop.current = next
    const { iteration } = next
    // Iteration 0 was the prompt from `buildRemaining`, so iteration 1 is shown as the second
    // round.
    tell.row(`round_${iteration}`, 'running', `第${iteration + 1}轮: 补处理 ${remaining} 张表`)
    await sendContinue(sessionId)
  }

  async function build(): Promise<void> {
    setIsWorking(true)
    tell.clear()
    try {
      const args = { dataSourceId, ...(database && { database }) }
      const answer = await window.desktopApi.runOntologyWorkflow('ontology-build', args)
      if (!answer.success) throw new Error(answer.error || 'Workflow failed')
      run.follow(answer.sessionId)
      keepSession(purpose, answer.sessionId)
      loop.current = { phase: 'phase1', iteration: 0 }
      startTimer('Build session timed out (30min). The session may have crashed.', true)
    } catch (failure) {
      stop()
      tell.fail(errorText(failure))
    }
  }

  /** The session that built this database knows it already. */
  async function findBuilder(): Promise<string> {
    const kept = readKeptSession(purpose)
    // A kept id counts only while the session is still in the list; after a deletion a new session
    // is made.
    if (kept && store.get(sessionMetaMapAtom).has(kept)) return kept
    const { id } = await onCreateSession(workspaceId, {
      name: 'Ontology build (remaining)',
      enabledSourceSlugs: ['tavrel'],
      ownPermissionMode: 'allow-all',
      dataSourceId,
      ...(database && { database }),
    })
    keepSession(purpose, id)
    return id
  }

  async function buildRemaining(): Promise<void> {
    setIsWorking(true)
    tell.clear()
    try {
      const { total, done, isUnfinished } = await check()
      // An unfinished state sends the user through the full workflow again, whatever the numbers
      // say.
      if (isUnfinished) return await build()
      if (done >= total) {
        stop()
        return tell.fail('没有剩余表需要构建')
      }
      const sessionId = await findBuilder()
      loop.current = { phase: 'phase2', iteration: 0 }
      tell.row('round_0', 'running', `Phase 2: ${total - done} 张剩余表`)
      await sendContinue(sessionId)
      startTimer('Phase 2 session timed out (30min).', false)
    } catch (failure) {
      stop()
      tell.fail(errorText(failure))
    }
  }

  const running = useRunningWorkflow('ontology-build', { workspaceId, dataSourceId, database })
  // An effect event sees the latest `isWorking` without making the effect run again on it. The
  // check keeps a build begun here from being taken over, and the phase stays idle for a session
  // that is picked up.
  const resume = useEffectEvent(() => {
    const kept = readKeptSession(purpose)
    const isKeptAtWork = kept && store.get(sessionMetaMapAtom).get(kept)?.isProcessing
    const sessionId = isKeptAtWork ? kept : running
    if (!sessionId || isWorking) return
    run.follow(sessionId)
    setIsWorking(true)
  })
  useEffect(() => resume(), [running])
  // Without this the timeout could still fire after the page is gone.
  useEffect(() => () => clearTimeout(timer.current), [])

  return { isWorking, build, buildRemaining }
}
