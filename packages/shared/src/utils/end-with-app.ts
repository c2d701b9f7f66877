import { spawn, type ChildProcess } from 'node:child_process'
import type { Socket } from 'node:net'

/**
 * Gets a line with the programs that run whenever one begins or ends, and the end of its input when the app is gone. What
 * a program has started ends with it. Beside the numbers of processes stand marks, as `NAME=value`: a program that was
 * left in the background has no other tie to the one that started it than the variable in its environment.
 */
const WATCH = `
trap '' HUP INT TERM
children() { cat /proc/"$1"/task/*/children 2>/dev/null || pgrep -P "$1"; }
tree() {
  for each; do
    case $each in
      *=*) grep -lsF "$each" /proc/[0-9]*/environ | cut -d/ -f3 ;;
      *) echo "$each"; tree $(children "$each") ;;
    esac
  done
}
while read -r line; do programs=$line; done
[ "$programs" ] || exit
left=$(tree $programs)
for second in 1 2 3 4 5; do
  pids=$left
  left=
  for pid in $pids; do kill -0 "$pid" && left="$left $pid"; done
  [ "$left" ] || exit
  [ "$second" = 2 ] && kill -TERM $left
  sleep 1
done
kill -KILL $left $(tree $left $programs)
`

/** With the mark of what it starts. */
const running = new Map<number, string>()
let watcher: ChildProcess | undefined

/**
 * Ends a program with all that it has started a few seconds after this process, however that ends. Most programs end by
 * themselves when nobody speaks to them any more, but one that hangs would go on for ever.
 */
export function endWithApp(child: ChildProcess, mark = ''): void {
  const { pid } = child
  if (pid === undefined || process.platform === 'win32') return
  running.set(pid, mark)
  tellWatcher()
  child.once('exit', () => {
    running.delete(pid)
    tellWatcher()
  })
}

function tellWatcher(): void {
  watcher ??= startWatcher()
  watcher.stdin!.write(`${[...running].flat().join(' ')}\n`)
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
