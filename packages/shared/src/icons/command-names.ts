import { basename } from 'node:path'

/** Words with their quotes, and what stands between two commands. A single `&` belongs to neither. */
const TOKEN = /&&|\|\|?|;|(?:'[^']*'|"(?:\\[^]|[^"\\])*"|\\[^]|[^\s'"\\|;&]|&(?!&))+/g
const QUOTED = /'([^']*)'|"((?:\\[^]|[^"\\])*)"|\\([^])/g
const SEPARATORS = ['&&', '||', '|', ';']

/** They run another command, which is the one that counts. */
const PREFIX_COMMANDS = new Set(
  'sudo time nice nohup env timeout strace ltrace ionice taskset watch caffeinate'.split(' '),
)
const SHELLS = ['bash', 'zsh', 'sh']

function unquote(word: string): string {
  return word.replace(
    QUOTED,
    (_all, single?: string, double?: string, escaped?: string) =>
      single ?? double?.replace(/\\(["\\$`])/g, '$1') ?? escaped ?? '',
  )
}

/** The programs that a command line runs, in order, without their folders. */
export function extractCommandNames(commandLine: string): string[] {
  const commands: string[][] = [[]]
  for (const [token] of commandLine.matchAll(TOKEN)) {
    if (SEPARATORS.includes(token)) commands.push([])
    else if (token !== '&') commands.at(-1)!.push(unquote(token))
  }
  return commands.map(extractCommandName).filter((name) => name !== undefined)
}

function extractCommandName(words: string[]): string | undefined {
  const start = words.findIndex((word) => !/^[A-Za-z_]\w*=/.test(word))
  if (start < 0) return undefined
  const name = basename(words[start]!)
  const rest = words.slice(start + 1)
  if (PREFIX_COMMANDS.has(name)) {
    const isDuration = (word: string) => name === 'timeout' && /^\d/.test(word)
    const next = rest.findIndex((word, index) => !word.startsWith('-') && !(index === 0 && isDuration(word)))
    return next < 0 ? undefined : extractCommandName(rest.slice(next))
  }
  const flag = SHELLS.includes(name) ? rest.findIndex((word) => /^-\w*c/.test(word)) : -1
  const script = flag < 0 ? undefined : rest[flag + 1]
  return script ? extractCommandNames(script)[0] : name
}
