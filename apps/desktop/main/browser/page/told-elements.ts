import { countWords, groupAlike, splitWords, withoutNumbers, type ListedElement } from './rows'

/** What the agent knows an element by. */
export interface ToldElement {
  /** Nothing for a field, which may be called by what is typed into it. */
  name?: string
  /** What a field holds. */
  value?: string
  /** Of several alike, what its row goes by: words that no other has, else those that not all have. */
  row: string[]
  /** Whether it is still the same once fewer than half of them have changed. */
  mayChange: boolean
  /** What the dialog asks to which the element is an answer. */
  question?: string
}

/** To tell the agent where the element stands now. */
const MAX_WORDS = 12
const FIELDS = /^(textbox|searchbox|combobox|spinbutton|slider|listbox)$/

/** They may change at any time: prices, sums, how long ago something was. */
const FIGURE = /^[^\p{L}]*\p{N}[^\p{L}]*\p{L}{0,3}$/u
const isName = (word: string) => !FIGURE.test(word)

const DIALOG = /^(dialog|alertdialog|tooltip)$/
/** "Yes", "No", "Cancel" and a cross: larger dialogs, such as calendars, change with each click in them. */
const MAX_ANSWERS = 4

/** By the references of their answers. */
function readQuestions(elements: ListedElement[]): Map<string, string> {
  const questions = new Map<string, string>()
  for (const [start, { role, depth }] of elements.entries()) {
    if (!DIALOG.test(role)) continue
    const end = elements.findIndex((each, i) => i > start && each.depth <= depth)
    const parts = elements.slice(start, end < 0 ? undefined : end)
    const answers = parts.filter((part) => part.role === 'button')
    if (answers.length > MAX_ANSWERS || parts.some((part) => FIELDS.test(part.role))) continue
    const question = parts.flatMap(({ name }) => splitWords(name)).join(' ')
    for (const { ref } of answers) if (ref) questions.set(ref, question)
  }
  return questions
}

export function describeTold(elements: ListedElement[]): Map<string, ToldElement> {
  const told = new Map<string, ToldElement>()
  const questions = readQuestions(elements)
  for (const places of groupAlike(elements)) {
    const group = places.map((place) => elements[place]!)
    const counts = countWords(group.map(({ row = [] }) => row))
    const rows = group.map(({ row = [] }) => {
      const own = row.filter((word) => counts.get(word) === 1)
      const hasName = own.some(isName)
      const words = hasName ? own : row.filter((word) => counts.get(word)! < group.length)
      return { hasName, words, names: withoutFigures(words) }
    })
    const namesakes = countWords(rows.map(({ names }) => [names.join(' ')]))
    for (const [i, { ref, role, name, value }] of group.entries()) {
      const { hasName, words: all, names } = rows[i]!
      // "Invoice 41" and "Invoice 42" go by their numbers.
      const words = namesakes.get(names.join(' '))! > 1 ? all : names
      const isNumbered = group.length > 1 && words.length === 0
      told.set(ref!, {
        ...(!FIELDS.test(role) && { name: isNumbered ? name : withoutNumbers(name) }),
        value,
        row: words,
        // Rows that only differ by a name here and a state there are easily taken for each other.
        mayChange: hasName || !words.some(isName),
        question: questions.get(ref!),
      })
    }
  }
  return told
}

/** But with those that a row begins with: it may go by a number. */
function withoutFigures(words: string[]): string[] {
  const named = words.findIndex(isName)
  return words.filter((word, at) => named < 0 || at < named || isName(word))
}

/** The agent knows what it fills in: a row is still the same with that in place of what stood there. */
export function tellFilled(told: Map<string, ToldElement>, ref: string, text: string): void {
  const field = told.get(ref)
  if (!field) return
  const old = splitWords(field.value ?? '')
  field.value = text
  for (const each of told.values()) {
    const others = each.row.filter((word) => !old.includes(word))
    if (others.length < each.row.length) each.row = [...others, ...splitWords(text)]
  }
}

export const isCalledSo = (told: ToldElement, name: string): boolean =>
  told.name === undefined || told.name === name || told.name === withoutNumbers(name)

/** What the element is now, if the page has put another thing in its place, as lists do that draw their rows anew. */
export function findOther(told: ToldElement, elements: ListedElement[], ref: string): string | undefined {
  const element = elements.find((each) => each.ref === ref)
  if (!element) return undefined
  const { role, name, row } = element
  // Of several alike, it may be the last one.
  const words = new Set(row ?? elements.flatMap((each) => splitWords(each.name)))
  const missing = told.row.filter((word) => !words.has(word)).length
  const isThere = missing === 0 || (told.mayChange && missing * 2 < told.row.length)
  const question = told.question && readQuestions(elements).get(ref)
  if (isCalledSo(told, name) && isThere && question === told.question) return undefined
  const near = (question ? splitWords(question) : row)?.slice(0, MAX_WORDS).join(' ')
  return `${role} "${name}"${near ? ` in "${near}"` : ''}`
}
