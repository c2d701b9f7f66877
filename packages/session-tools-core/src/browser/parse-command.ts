export interface BrowserCommandCall {
  verb: string
  args: string[]
  /** What is written from each argument on, for texts: of several words, quotes and spaces belong to the text. */
  tails: string[]
  /** All behind the verb, quotes and all: for scripts. */
  rest: string
}

/**
 * Reads commands as a command line is written, several of them apart by semicolons or line breaks. A list is one
 * command whose arguments stand as they are. The verb itself is never quoted: whoever asks the user about some of the
 * commands has to recognise them.
 */
export function parseCommands(input: string | string[]): BrowserCommandCall[] {
  if (Array.isArray(input)) {
    const [verb = '', ...args] = input
    const tails = args.map((_, i) => args.slice(i).join(' '))
    return verb.trim() ? [{ verb: verb.trim().toLowerCase(), args, tails, rest: args.join(' ') }] : []
  }
  return splitOutsideQuotes(input, /[;\n]/).flatMap((text) => {
    const [, verb = '', rest = ''] = /^\s*(\S+)\s*([^]*?)\s*$/.exec(text) ?? []
    if (!verb) return []
    const words = splitOutsideQuotes(rest, /\s/).filter(Boolean)
    let end = 0
    const tails = words.map((word) => {
      const start = rest.indexOf(word, end)
      end = start + word.length
      return end === rest.length ? unquote(word) : rest.slice(start)
    })
    return [{ verb: verb.toLowerCase(), args: words.map(unquote), tails, rest }]
  })
}

/** A quote that never ends is an apostrophe. */
function splitOutsideQuotes(text: string, separator: RegExp): string[] {
  const parts: string[] = []
  let start = 0
  for (let i = 0; i < text.length; i++) {
    const character = text[i]!
    if (character === '\\') i++
    else if (/["'`]/.test(character) && (i === 0 || /[\s=(,;[]/.test(text[i - 1]!))) {
      const end = findEnd(text, i)
      if (end > 0) i = end
    } else if (separator.test(character)) {
      parts.push(text.slice(start, i))
      start = i + 1
    }
  }
  return [...parts, text.slice(start)]
}

function findEnd(text: string, start: number): number {
  for (let i = start + 1; i < text.length; i++) {
    if (text[i] === '\\') i++
    else if (text[i] === text[start]) return i
  }
  return -1
}

export function unquote(text: string): string {
  const isQuoted = text.length > 1 && /^["'`]/.test(text) && text.endsWith(text[0]!)
  return isQuoted ? text.slice(1, -1).replace(/\\(["'`\\])/g, '$1') : text
}

/** Takes options such as `--padding 8` out of the arguments. Fails for those that the command doesn't have. */
export function takeOptions<Name extends string>(
  args: string[],
  valued: readonly Name[],
  switches: readonly string[] = [],
): { plain: string[]; options: Partial<Record<Name, string>>; isOn: (name: string) => boolean } {
  const plain: string[] = []
  const options: Partial<Record<Name, string>> = {}
  const on = new Set<string>()
  for (let i = 0; i < args.length; i++) {
    const arg = args[i]!
    if (!arg.startsWith('--')) {
      plain.push(arg)
      continue
    }
    const name = arg.slice(2)
    if (switches.includes(name)) on.add(name)
    else if ((valued as readonly string[]).includes(name) && args[i + 1] !== undefined) {
      options[name as Name] = args[++i]
    } else throw new Error(`The option ${arg} is unknown here, or lacks its value.`)
  }
  return { plain, options, isOn: (name) => on.has(name) }
}

export function toNumbers(args: string[], count: number, usage: string): number[] {
  const numbers = args.map(Number)
  if (args.length !== count || numbers.some((number) => !Number.isFinite(number))) {
    throw new Error(`Write it as: ${usage}`)
  }
  return numbers
}
