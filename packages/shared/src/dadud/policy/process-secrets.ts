import { posix } from 'node:path'

/** There the system shows what a program was given when it started. A relative path may begin in the root folder. */
const PROCESS_FOLDER = /^(\/|(\.\.\/)*)proc\/([^/]*[*?[][^/]*\/|(\d+|self|thread-self)(\/|$))/
const ALL_PROCESSES = /^\/proc(\/([^/]*[*?[][^/]*)?)?$/

export function showsProcesses(path: string): boolean {
  const name = posix.normalize(path)
  return PROCESS_FOLDER.test(name) || ALL_PROCESSES.test(name)
}

/** Options of `ps` that stand behind no dash, and the `e` among them shows the environment. */
const SHOWS_ENVIRONMENT = /^[a-zA-Z]*e[a-zA-Z]*$/
/** What follows is a name, of a user for instance. */
const TAKES_NAME = /^-(-.+|.*[CGgkOopqstUu])$/

/** Why a command could show the secrets of other programs. */
export function findShownSecrets(words: readonly string[]): string | undefined {
  const shown = words.slice(1).find((word, i) => {
    const isOption = words[0] === 'ps' && !TAKES_NAME.test(words[i]!)
    return showsProcesses(word) || (isOption && SHOWS_ENVIRONMENT.test(word))
  })
  return shown === undefined
    ? undefined
    : `"${shown}" shows what other programs were given, which may be secrets`
}
