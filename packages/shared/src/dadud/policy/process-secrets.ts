import picomatch from 'picomatch'

/** There the system shows what a program was given when it started. A relative path may begin in the root folder. */
const PROCESS_FOLDER = /^\/?proc\/([^/]*[*?[][^/]*\/|(\d+|self|thread-self)(\/|$))/
const LINK_INTO_PROCESS = /^\/?proc\/net\//
const ALL_PROCESSES = /^\/proc(\/([^/]*[*?[][^/]*)?)?$/

export function showsProcesses(path: string): boolean {
  // Those links lead into the folder of whoever follows them, and out of another one than it seems.
  const followed = path
    .replace(/\/(\.?\/)+/g, '/')
    .replace(/^\/dev\/fd(?=\/|$)/, '/proc/self/fd')
    .replace(/^\/var\/(run|lock)(?=\/)/, '/run')
  const root = followed.startsWith('/') ? '/' : ''
  const goesBack = /\/\.\.(\/|$)/.test(followed)
  // Step by step: from within such a folder, `..` leads on to wherever the program works, as in `/proc/self/cwd/..`. What
  // is looked at may be a long text with many slashes.
  const folders: string[] = []
  for (const [step] of followed.matchAll(/[^/]+\/?/g)) {
    if (/^\.\.\/?$/.test(step)) folders.pop()
    else if (!/^\.\/?$/.test(step)) folders.push(step)
    if (folders.length > 2) continue
    const name = root + folders.join('')
    if (liesInProcessFolder(name) || (goesBack && LINK_INTO_PROCESS.test(name))) return true
  }
  return ALL_PROCESSES.test(root + folders.join(''))
}

function liesInProcessFolder(name: string): boolean {
  // A wildcard may stand for the first folder, too.
  const named = name.replace(/^\/[^/]*[*?[][^/]*(?=\/)/, (first) =>
    picomatch.isMatch('proc', first.slice(1)) ? '/proc' : first,
  )
  return PROCESS_FOLDER.test(named)
}

/** Whether a path that begins in one of the line's folders may show what other programs were given. */
export function readsProcesses(commands: readonly string[][], folders: ReadonlySet<string>): boolean {
  const words = commands.flatMap(([, ...others]) => others)
  return [...folders].some((folder) => ['.', ...words].some((word) => showsProcesses(`${folder}/${word}`)))
}

/** Options of `ps` that stand behind no dash, and the `e` among them shows the environment; on a Mac, `-E` does. */
const SHOWS_ENVIRONMENT = /^([a-zA-Z]*e[a-zA-Z]*|-[a-zA-Z]*E[a-zA-Z]*)$/
/** What follows is a name, of a user for instance, unless it stands in the same word. */
const TAKES_NAME =
  /^-(-(cols|columns|format|[Gg]roup|lines|p?pid|quick-pid|rows|sid|sort|tty|[Uu]ser|width)|[^-CGgkOopqstUu]*[CGgkOopqstUu])$/

/** Why a command could show the secrets of other programs. */
export function findShownSecrets(words: readonly string[]): string | undefined {
  const shown = words.slice(1).find((word, i) => {
    const isOption = words[0] === 'ps' && !TAKES_NAME.test(words[i]!)
    // As in `--from-file=/proc/1/environ`, or `-f/proc/1/environ`.
    const file = word.replace(/^-[^/]*(?=\/)/, '')
    return showsProcesses(file) || (isOption && SHOWS_ENVIRONMENT.test(word))
  })
  return shown === undefined
    ? undefined
    : `"${shown}" shows what other programs were given, which may be secrets`
}
