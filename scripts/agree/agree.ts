/*
 * Runs a server, a model and three windows in a temporary folder, and in each round lets random
 * work go on while engines may be killed and the server restarted. Once the work has ended and the
 * server is quiet, the windows are compared with newly opened ones, and in some rounds also the
 * state before and after a restart. Differences gather in one report, whose count is the result.
 */
import { appendFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { findFreePort } from '../../tests/free-port'
import { findEngines, killNow } from '../engines'
import { createRandom } from '../random'
import { compare, compareWindows, createReport, readNewWindow } from '../windows/compare'
import { openLine } from '../windows/line'
import { openWindow } from '../windows/open-windows'
import { createWorkspaces, startModel, startServer, TOKEN, untilQuiet } from '../windows/servers'
import { beginWork } from '../windows/work'

const PEOPLE = ['ann', 'bob', 'cy']

/** Gives the number of differences, and says each once. */
export async function agree(seconds: number, seed: number): Promise<number> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-agree-'))
  const log = join(home, 'log.txt')
  const random = createRandom(seed)
  const model = await startModel(home, random)
  const port = await findFreePort()
  // Replaced at every restart, so code must read the variable afresh. The port stays the same,
  // which lets the lines opened on it find the new server.
  let server = await startServer(home, port)
  const restart = async (signal: NodeJS.Signals) => {
    await server.end(signal)
    appendFileSync(log, `${server.output()}\n--- ${signal}\n`)
    await sleep(random.between(0, 2000))
    server = await startServer(home, port)
  }

  const workspaceIds = await createWorkspaces(server, home)
  const windows = await Promise.all(
    PEOPLE.map(async (name, index) => {
      // The window needs the line's port, so page is assigned only after this callback is made. A
      // call before that would throw.
      const line = await openLine(port, (is) => page.setForgotten(is))
      const url = `ws://127.0.0.1:${line.port}`
      // The first sits at the server's own machine.
      const mode = index === 0 ? ('local' as const) : ('remote' as const)
      const page = openWindow({ url, token: TOKEN, workspaceId: workspaceIds[0]!, name, mode, random }, log)
      await page.start()
      return { line, page }
    }),
  )
  const pages = windows.map(({ page }) => page)
  const lines = windows.map(({ line }) => line)
  const openNew = (workspaceId: string, name: string) =>
    openWindow({ url: server.url, token: TOKEN, workspaceId, name, mode: 'local', random }, log)

  const report = createReport(log)
  const compareRestart = async () => {
    // Whoever looks at a chat reads it, also when the line is back.
    for (const page of pages) page.show(null)
    const readNow = (id: string) => readNewWindow(openNew(id, 'dan'), true)
    const before = await Promise.all(workspaceIds.map(readNow))
    await restart(random.pick(['SIGTERM', 'SIGKILL']))
    for (const [index, id] of workspaceIds.entries())
      report.add(
        'after a restart',
        await compare(
          () => readNow(id),
          async () => before[index]!,
        ),
      )
  }

  const end = Date.now() + seconds * 1000
  // The time is checked only between rounds: one begun just before the end still runs its full 8
  // to 25 seconds of work and its comparisons.
  for (let round = 1; Date.now() < end; round++) {
    const work = beginWork(pages, lines, random)
    await sleep(random.between(8000, 25_000))
    if (random.chance(0.3)) findEngines(server.pid).forEach(killNow)
    if (random.chance(0.4)) {
      await restart(random.pick(['SIGTERM', 'SIGKILL']))
      await sleep(random.between(1000, 10_000))
    }
    await work.end()
    // Work still under way would show up as differences. A server that does not settle counts as
    // one itself, and the comparison follows anyway.
    if (!(await untilQuiet(server, work.isDone))) report.add('server', ['It never came to rest'])
    await compareWindows(pages, openNew, report)
    if (random.chance(0.5)) await compareRestart()
    console.log(`round ${round}: ${report.count()} differences`)
  }

  for (const page of pages) page.close()
  for (const line of lines) line.close()
  await server.end('SIGTERM')
  // A restart logs only the server it replaces, so the last one's output is added here.
  appendFileSync(log, server.output())
  await model.close()
  // The log lies in this folder, which therefore stays when there is something to look up.
  if (report.count() === 0) rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  else console.log(`What happened stands in ${log}`)
  return report.count()
}
