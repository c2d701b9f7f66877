import { spawn, type ChildProcess } from 'node:child_process'
import type { Socket } from 'node:net'

/** Gets a line with the programs that run whenever one begins or ends, and the end of its input when the app is gone. */
const WATCH = `
trap '' HUP INT TERM
while read -r line; do pids=$line; done
for second in 1 2 3 4 5; do
  left=
  for pid in $pids; do kill -0 "$pid" && left="$left $pid"; done
  [ "$left" ] || exit
  pids=$left
  sleep 1
done
kill -KILL $pids
`

const running = new Set<number>()
let watcher: ChildProcess | undefined

/**
 * Ends a program a few seconds after this process, however that ends. Most programs end by themselves when nobody
 * speaks to them any more, but one that hangs would go on for ever.
 */
export function endWithApp(child: ChildProcess): void {
  const { pid } = child
  if (pid === undefined || process.platform === 'win32') return
  running.add(pid)
  tellWatcher()
  child.once('exit', () => {
    running.delete(pid)
    tellWatcher()
  })
}

function tellWatcher(): void {
  watcher ??= startWatcher()
  watcher.stdin!.write(`${[...running].join(' ')}\n`)
}

function startWatcher(): ChildProcess {
  const child = spawn('/bin/sh', ['-c', WATCH], {
    cwd: '/',
    env: { PATH: process.env.PATH },
    stdio: ['pipe', 'ignore', 'ignore'],
    // What ends the app's whole group must leave it.
    detached: true,
  })
  const forget = () => {
    if (watcher === child) watcher = undefined
  }
  child.once('error', forget).once('exit', forget)
  child.stdin.on('error', forget)
  child.unref()
  ;(child.stdin as Socket).unref()
  return child
}
