/*
 * Compares saving a session's status in a workspace with 200 automations that never match against
 * one with none. `prepare` sets up a folder, a session and its automation systems, and returns the
 * call to be timed. `compare` turns the two calls into one ratio, and both workspaces share a
 * temporary folder that is removed at the end.
 */
import { AutomationSystem } from '@lumet/shared/automations/automation-system'
import { setSessionStatus } from '@lumet/shared/sessions/stored-metadata-edits'
import { createSession } from '@lumet/shared/sessions/session-store'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { compare } from '../compare-times'

const ROUNDS = 20
/** A workspace lets no more events of one name pass in a minute. */
const CALLS = 10

/** What automations that have nothing to do cost somebody who changes a status. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-automations-'))
  const systems: AutomationSystem[] = []

  const prepare = async (count: number): Promise<() => Promise<void>> => {
    const root = join(folder, String(count))
    mkdirSync(root)
    const matchers = Array.from({ length: count }, (_, index) => ({
      id: `m${index}`,
      matcher: `^status-${index}$`,
      conditions: [{ condition: 'state', field: 'sessionStatus', from: 'never' }],
      actions: [{ type: 'prompt', prompt: 'Go' }],
    }))
    const automations = { SessionStatusChange: matchers }
    writeFileSync(join(root, 'automations.json'), JSON.stringify({ version: 2, automations }))
    const { id } = await createSession(root)
    const options = { workspaceRootPath: root, workspaceId: 'w', onPromptsReady: () => {} }
    // Each system serves ten calls, which keeps it within the limit on events. 21 systems last for
    // 210 calls, ten more than 20 rounds of 10 need.
    const own = Array.from({ length: ROUNDS + 1 }, () => new AutomationSystem(options))
    systems.push(...own)
    let call = 0
    return async () => {
      const system = own[Math.floor(call / CALLS)]!
      const sessionStatus = call++ % 2 ? 'todo' : 'done'
      await setSessionStatus(root, id, sessionStatus)
      await system.updateSessionMetadata(id, { sessionStatus })
    }
  }

  try {
    const ratio = await compare(await prepare(200), await prepare(0), ROUNDS, CALLS)
    return [
      { name: 'saving a status with 200 automations that don’t match, against none', ratio, limit: 1.2 },
    ]
  } finally {
    // The systems are disposed of before their folder disappears.
    for (const system of systems) await system.dispose()
    rmSync(folder, { recursive: true, force: true })
  }
}
