/*
 * Runs a near and a far server on two copies of one home, lets two windows work with the
 * workspaces of both, and counts what differs afterwards. The windows are given the near server's
 * address; the address noted for the far one leads through a line in between. Each round lets work
 * run, may kill engines or restart a server, then ends the work, waits for rest, and only then
 * compares the windows and searches both homes for texts that belong to the other. All random
 * choices here come from one seeded generator.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { RemoteServerConfig } from '@lumet/shared/config/workspaces/workspace-types'
import { spawnSync } from 'node:child_process'
import { appendFileSync, cpSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { findFreePort } from '../../tests/free-port'
import type { RunningServer } from '../../tests/server-program'
import { findEngines, killNow } from '../engines'
import { createRandom } from '../random'
import { compareWindows, createReport } from '../windows/compare'
import { openLine } from '../windows/line'
import { makeStorages, openWindow } from '../windows/open-windows'
import { createWorkspaces, startModel, startServer, TOKEN, untilQuiet } from '../windows/servers'
import { beginWork } from '../windows/work'

const PEOPLE = ['ann', 'bob']
const ROAMING = 0.12

/** Gives the number of differences, and says each once. */
export async function rove(seconds: number, seed: number): Promise<number> {
  const top = mkdtempSync(join(tmpdir(), 'lumet-rove-'))
  const homes = [join(top, 'near'), join(top, 'far')] as const
  const [home, farHome] = homes
  mkdirSync(home)
  const log = join(top, 'log.txt')
  // The model, the windows and the work share this one generator, so an added or moved draw
  // changes the later choices for the same seed.
  const random = createRandom(seed)
  const model = await startModel(home, random)
  const ports = [await findFreePort(), await findFreePort()] as const

  // The far one begins as a copy of the near one.
  const first = await startServer(home, ports[0])
  // Workspaces and chats are made before the copy, which is how both servers come to have them
  // under the same ids.
  const ownIds = await createWorkspaces(first, home)
  await beginChats(first, ownIds)
  // The server has to be down before its home is copied, or the copy could catch files half
  // changed.
  await first.end('SIGTERM')
  cpSync(home, farHome, { recursive: true, verbatimSymlinks: true })
  const servers = [await startServer(home, ports[0]), await startServer(farHome, ports[1])]
  const line = await openLine(ports[1], () => {}, random.pick([0, 100, 500]))
  const remotes = await addFarWorkspaces(servers[0]!, home, `ws://127.0.0.1:${line.port}`, ownIds)
  // Ids of the far workspaces are those that the near server gave its entries for them. For its
  // own workspaces `remotes` has no entry, so `open` passes on an undefined `remoteServer`.
  const workspaceIds = [...ownIds, ...remotes.keys()]

  const restart = async (signal: NodeJS.Signals) => {
    // The far server is chosen about seven times in ten. Whichever it is comes back with its old
    // home and port, so that addresses already handed out still lead to it.
    const index = random.chance(0.7) ? 1 : 0
    await servers[index]!.end(signal)
    appendFileSync(log, `${servers[index]!.output()}\n--- ${signal} ${homes[index]}\n`)
    await sleep(random.between(0, 2000))
    servers[index] = await startServer(homes[index], ports[index])
  }
  // Without `storages` a window begins with new ones; the two lasting windows are given their own
  // instead.
  const open = (workspaceId: string, name: string, storages = makeStorages()) => {
    const place = { url: servers[0]!.url, token: TOKEN, workspaceId, remoteServer: remotes.get(workspaceId) }
    return openWindow({ ...place, name, mode: 'local', random, roaming: ROAMING }, log, storages)
  }
  // Kept outside the pages, so that a reload can hand the same storages to the window that takes
  // the old one's place.
  const storages = PEOPLE.map(makeStorages)
  const pages = PEOPLE.map((name, index) => open(random.pick(workspaceIds), name, storages[index]))
  await Promise.all(pages.map((page) => page.start()))
  const reload = async (index: number) => {
    const page = pages[index]!
    const workspaceId = page.getWorkspaceId()
    // Half of the reloads skip this call, so that windows are also closed without it.
    if (random.chance(0.5)) page.leave()
    page.close()
    pages[index] = open(workspaceId, page.name, storages[index])
    await pages[index].start()
  }

  const report = createReport(log)
  const end = Date.now() + seconds * 1000
  // The time is looked at only between rounds: with 10 seconds, a round that begins at second 9
  // still runs to its end.
  for (let round = 1; Date.now() < end; round++) {
    const work = beginWork(pages, random.chance(0.7) ? [line] : [], random)
    await sleep(random.between(8000, 25_000))
    if (random.chance(0.3)) findEngines(random.pick(servers).pid).forEach(killNow)
    if (random.chance(0.4)) {
      await restart(random.pick(['SIGTERM', 'SIGKILL']))
      await sleep(random.between(1000, 10_000))
    }
    await work.end()
    // Comparing has to wait for this: while a server still works, a difference might only be news
    // on its way.
    for (const server of servers)
      if (!(await untilQuiet(server, work.isDone))) report.add('server', ['It never came to rest'])
    await compareWindows(pages, open, report)
    for (const page of pages)
      report.add(`${page.name}: not sent, it says`, findSent(page.takeGivenBack(), homes))
    // The first chats were written without either mark, so the copied home brings no finds of its
    // own; a far mark in the near home was written there later.
    report.add('the near one has of the far one', findTexts(home, FAR_MARK))
    report.add('the far one has of the near one', findTexts(farHome, NEAR_MARK))
    if (random.chance(0.5)) for (const index of pages.keys()) await reload(index)
    console.log(`round ${round}: ${report.count()} differences`)
  }

  for (const page of pages) page.close()
  line.close()
  for (const server of servers) {
    await server.end('SIGTERM')
    appendFileSync(log, server.output())
  }
  await model.close()
  // The log lies in this folder too, so it is kept only when there are differences to look up.
  if (report.count() === 0) rmSync(top, { recursive: true, force: true, maxRetries: 5 })
  else console.log(`What happened stands in ${log}`)
  return report.count()
}

/** In each text stands where it was written. */
const [NEAR_MARK, FAR_MARK] = ['_near_', '_far_']

/**
 * Gives the names of the files with a match, relative to `home`, and not the matching texts. Logs
 * and binary files are left out, and no match gives an empty list.
 */
const findTexts = (home: string, pattern: string, folder = '.'): string[] =>
  spawnSync('grep', ['-rIlE', '--exclude-dir=logs', '--exclude=*.log', pattern, folder], {
    cwd: home,
    encoding: 'utf8',
  })
    .stdout.split('\n')
    .filter(Boolean)

/** Which of these texts, that were given back to their writer, a server has all the same. */
function findSent(givenBack: string, [home, farHome]: readonly [string, string]): string[] {
  // A text such as "ann-12_far_" is cut out of whatever stands around it; without any, match gives
  // null, hence the empty list.
  const texts = givenBack.match(/\w+-\d+_(near|far)_/g) ?? []
  return texts.filter((text) => {
    const place = text.endsWith(FAR_MARK) ? farHome : home
    // The text must follow "type":"user" on the same line, so that an answer which merely repeats
    // it on a line of its own doesn't count as sent.
    return findTexts(place, `"type":"user".*${text}`, '.orvan/sessions').length > 0
  })
}

/** The far server's workspaces, as the near one knows them. */
async function addFarWorkspaces(
  { url }: RunningServer,
  home: string,
  farUrl: string,
  farIds: string[],
): Promise<Map<string, RemoteServerConfig>> {
  const client = createNodeRpcClient(url, { token: TOKEN })
  const remotes = new Map<string, RemoteServerConfig>()
  // These are the near server's own ids as well, since the far home is its copy; the new names
  // Far0, Far1 and so on keep the entries apart.
  for (const [index, remoteWorkspaceId] of farIds.entries()) {
    const remote = { url: farUrl, token: TOKEN, remoteWorkspaceId }
    const name = `Far${index}`
    const folder = join(home, '.lumet-dadud/workspaces', name)
    // The id that comes back is the near server's for its new entry, and becomes the key; the far
    // server's own id stays in `remote`.
    const { id } = (await client.invoke('workspaces:create', folder, name, remote)) as { id: string }
    remotes.set(id, remote)
  }
  client.destroy()
  return remotes
}

async function beginChats(server: RunningServer, workspaceIds: string[]): Promise<void> {
  const client = createNodeRpcClient(server.url, { token: TOKEN })
  for (const workspaceId of workspaceIds) {
    await client.invoke('window:switchWorkspace', workspaceId)
    for (let i = 0; i < 4; i++) {
      const options = { slugHint: `chat ${i}` }
      const { id } = (await client.invoke('sessions:create', workspaceId, options)) as { id: string }
      await client.invoke('sessions:sendMessage', id, `hello chat${i}`, [], [], {})
    }
  }
  client.destroy()
  // The caller stops the server and copies its home next, so the answers to these messages have to
  // be finished first.
  await untilQuiet(server)
}
