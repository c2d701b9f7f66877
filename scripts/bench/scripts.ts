/*
 * Times an empty Node script run through the session's script tool against plain `node` on an
 * empty file, then measures how much this process grows through a script that prints without
 * pause. The tool pool lives in this process, so output that it kept would show in the resident
 * memory. The folder of session `s1` is created before the pool that works with it.
 */
import { createSessionToolPool } from '@lumet/session-tools-core/session-tool-pool'
import { ensureSessionDir } from '@lumet/shared/sessions/session-folders'
import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { median } from '../median'

const ROUNDS = 25
const run = promisify(execFile)

/** What it costs to hold in a script of the agent, and what a talkative one leaves behind in the app. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const workspace = mkdtempSync(join(tmpdir(), 'bench-scripts-'))
  ensureSessionDir(workspace, 's1')
  const pool = createSessionToolPool({ id: 's1' }, workspace)
  const runScript = async (script: string, timeoutMs = 5000) => {
    const args = { language: 'node', script, timeoutMs }
    const { content } = await pool.callTool('mcp__session__script_sandbox', args)
    // A call that came back without running the script would otherwise be timed as a very fast
    // one.
    if (!content.includes('filesystemBackend: ')) throw new Error(content)
  }
  const file = join(workspace, 'empty.js')
  writeFileSync(file, '')
  try {
    const ratios: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      const bare = await timeOf(() => run('node', [file]))
      // Each sandboxed run follows its bare partner directly, so a slow moment of the machine
      // tends to affect both. 60 ms after 50 ms gives 1.2.
      ratios.push((await timeOf(() => runScript(''))) / bare)
    }
    // Read after the rounds, so that the memory they took belongs to the baseline and not to the
    // growth.
    const before = process.memoryUsage().rss
    // The loop has no end of its own; the default `timeoutMs` of 5000 is what limits it.
    await runScript('for (;;) console.log("x".repeat(10000))')
    return [
      { name: 'an empty script in the sandbox, beside a bare one', ratio: median(ratios), limit: 1.5 },
      {
        name: 'memory after a script that printed for 5 s, against that before',
        ratio: process.memoryUsage().rss / before,
        limit: 1.2,
      },
    ]
  } finally {
    rmSync(workspace, { recursive: true, force: true })
  }
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}
