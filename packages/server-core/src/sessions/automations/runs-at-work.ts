import { isRecord } from '@lumet/core/is-record'
import { createLogger } from '@lumet/core/scoped-logger'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { HeldJson } from '@lumet/shared/utils/held-json'
import { expandPath, toPortablePath } from '@lumet/shared/utils/paths'
import { join } from 'node:path'

const log = createLogger('runs-at-work')

export interface RunAtWork {
  workspaceRoot: string
  matcherId: string
  prompt: string
}

type Runs = Record<string, RunAtWork>

/** The automations' prompts that are at work, by session: a run is written down at its end, which this server may not see. */
export class RunsAtWork {
  private readonly file = new HeldJson<Runs>({
    path: join(getConfigDir(), 'automation-runs.json'),
    isUsable: isRecord,
    parse: (stored) =>
      Object.fromEntries(
        Object.entries(isRecord(stored) ? stored : {}).filter(([, run]) => isRun(run)),
      ) as Runs,
    onUnreadable: (error) => log.warn('The automations at work are unknown for now:', error),
  })

  list(): [sessionId: string, run: RunAtWork][] {
    return Object.entries(this.file.get()).map(([sessionId, run]) => [
      sessionId,
      { ...run, workspaceRoot: expandPath(run.workspaceRoot) },
    ])
  }

  /** Before it has a session, a run is noted under an id of its own. */
  add(sessionId: string, run: RunAtWork, formerId = ''): void {
    const workspaceRoot = toPortablePath(run.workspaceRoot)
    this.change(({ [formerId]: _, ...others }) => ({ ...others, [sessionId]: { ...run, workspaceRoot } }))
  }

  remove(sessionId: string): void {
    this.change(({ [sessionId]: _, ...others }) => others)
  }

  /** Without the note, only a run that the server's end cuts short is missing in the history. */
  private change(next: (runs: Runs) => Runs): void {
    try {
      this.file.change(next)
    } catch (error) {
      log.warn('The automations at work could not be stored:', error)
    }
  }
}

function isRun(value: unknown): boolean {
  return (
    isRecord(value) &&
    typeof value.workspaceRoot === 'string' &&
    typeof value.matcherId === 'string' &&
    typeof value.prompt === 'string'
  )
}
