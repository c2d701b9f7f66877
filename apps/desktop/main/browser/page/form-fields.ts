/*
 * Fills fields, chooses from the browser's own lists and gives files to file fields. For text, a
 * script in the page first checks and focuses the field, and its one-word answer decides whether
 * to fail, stop or go on with real input. That input goes to whatever has the focus, so the script
 * must have run before. Choosing from a list happens within one script, while files are set
 * through the protocol on a field that is searched for around the element.
 */
import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace } from './element-refs'
import { callOn, findFrom } from './elements'
import { pressKey } from './keys'
import { callInRow, PAGE_CHANGED } from './row-text'
import type { Row } from './rows'
import { watchTyping } from './watch-typing'

/**
 * Also placed inside a double-quoted string in SELECT, so it must hold no double quote, backslash
 * or line break.
 */
const HOW_TO_CHOOSE = 'Click it, and then what you want of it in a new snapshot.'

/** Makes the field ready to be typed over. Fields that open a picker of the browser's own take their value at once. */
const BEGIN_FILL = `function (value) {
  if (this.matches(':disabled')) return 'closed'
  if (this.matches('[role=combobox]') && (this.readOnly || !('readOnly' in this || this.isContentEditable))) return 'list'
  if (this.readOnly) return 'closed'
  this.focus()
  if (this instanceof HTMLInputElement && /^(date|time|datetime-local|month|week|color|range)$/.test(this.type)) {
    const [before, { set }] = [this.value, Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')]
    set.call(this, value)
    if (this.value.toLowerCase() !== value.toLowerCase()) {
      set.call(this, before)
      return 'refused'
    }
    for (const type of ['input', 'change']) this.dispatchEvent(new Event(type, { bubbles: true }))
    return 'done'
  }
  const isPlain = this instanceof HTMLInputElement || this instanceof HTMLTextAreaElement
  if (isPlain && /^(checkbox|radio|file|button|submit|reset|image)$/.test(this.type)) return 'none'
  if (isPlain) this.select()
  else if (this.isContentEditable) getSelection().selectAllChildren(this)
  else if (!this.editContext) return 'none'
  // Another field may have kept or taken the focus, and would get what is typed.
  if (!this.getRootNode().activeElement?.contains(this)) return 'unreachable'
  // Code editors take what is typed through a hidden text area, which holds little of their text.
  return this.localName === 'input' || this.isContentEditable ? 'type' : 'editor'
}`

/**
 * Keyed by the answers of BEGIN_FILL that mean failure. The others, "done", "type" and "editor",
 * must stay out of it, since fill throws for each answer it finds here.
 */
const PROBLEMS: Record<string, string> = {
  closed: 'The field takes no input now.',
  list: `The element is a list to choose from. ${HOW_TO_CHOOSE}`,
  refused: 'The field does not take this value. A date is written as 2026-12-31, a time as 23:59.',
  unreachable: 'The field does not take the focus now. Nothing was typed.',
  none: 'The element is no field to type in.',
}

interface FieldState {
  value: string
  /** The focus has left it. Of a text area that says nothing: code editors empty theirs then. */
  isLeft: boolean
}

/**
 * The focus is asked of the element's own root: for a field within a shadow tree, the document
 * would name the component around it instead.
 */
const READ_FIELD = `function () {
  const isLeft = this.localName === 'input' && this.getRootNode().activeElement !== this
  return /^(input|textarea)$/.test(this.localName) ? { value: this.value, isLeft } : undefined
}`

/** Undefined for what is no plain field: editors lay their text out in their own way. */
export const readField = (pane: Pane, place: ElementPlace): Promise<FieldState | undefined> =>
  // Some fields end with another page.
  callOn<FieldState | undefined>(pane, place, READ_FIELD).catch(() => undefined)

/** Gives what the field holds then, where that is another text: it may take numbers only, or a few characters. */
export async function fill(
  pane: Pane,
  place: ElementPlace,
  row: Row | undefined,
  value: string,
): Promise<string | undefined> {
  // Kept outside the callback because the steps after the typing depend on it too.
  let next = ''
  const isTyped = await watchTyping(pane, place, row, async () => {
    // For dates, colours and the like, the script calls the prototype's setter, which passes by a
    // value property that the page has put on the element itself. A value that does not stick is
    // taken back, so "refused" leaves the field as it was.
    next = await callInRow<string>(pane, place, row, BEGIN_FILL, value)
    if (PROBLEMS[next]) throw new Error(PROBLEMS[next])
    // The script has already set the value and sent the events; typing would change it again.
    if (next === 'done') return
    // What draws its text itself takes no more than keys.
    if (next === 'editor') await pressKey(pane, process.platform === 'darwin' ? 'Meta+a' : 'Control+a')
    // The old text is selected by now, so the insert replaces it. An empty value has nothing to
    // insert, and Delete then removes the selection.
    if (value) await pane.input({ insert: value })
    else await pressKey(pane, 'Delete')
  })
  if (!isTyped) throw new Error(PAGE_CHANGED)
  // The script has compared the value already, without regard to case, since a colour given as
  // #FF0000 is held as #ff0000.
  if (next === 'done') return undefined
  const held = (await readField(pane, place))?.value
  // Text areas hold line ends as a single \n, so "a\r\nb" held as "a\nb" counts as the same. If
  // "12a" leaves "12" in the field, "12" is given back. Where nothing can be read, the result is
  // undefined too, just as for a match.
  return held === value.replace(/\r\n?/g, '\n') ? undefined : held
}

/**
 * Each pass goes through all enabled options before the next begins: for "2", an option labelled
 * "2" wins over an earlier one whose value is "2". Setting an option from a script fires no
 * events, so both are sent by hand.
 */
const SELECT = `function (wanted) {
  if (!(this instanceof HTMLSelectElement)) return { problem: "The element is no list of the browser's own. ${HOW_TO_CHOOSE}" }
  if (this.matches(':disabled')) return { problem: 'The list takes no choice now.' }
  const options = [...this.options].filter((option) => !option.matches(':disabled'))
  // What it shows comes first: a list of months may give March the value 2.
  const option = options.find(({ label }) => label.trim() === wanted.trim()) ??
    options.find(({ value }) => value === wanted) ??
    options.find(({ label }) => label.trim().toLowerCase() === wanted.trim().toLowerCase())
  if (!option) {
    const offer = options.slice(0, 30).map(({ label }) => '"' + label.trim() + '"').join(', ')
    return { problem: 'The list has no "' + wanted + '". It offers ' + offer + '.' }
  }
  option.selected = true
  for (const type of ['input', 'change']) this.dispatchEvent(new Event(type, { bubbles: true }))
  return { text: option.label.trim() }
}`

/** Gives the text of the option that was chosen. */
export async function select(
  pane: Pane,
  place: ElementPlace,
  row: Row | undefined,
  value: string,
): Promise<string> {
  const { problem, text } = await callInRow<{ problem?: string; text: string }>(
    pane,
    place,
    row,
    SELECT,
    value,
  )
  // The script gives a problem before it changes anything, so the list still has its former
  // choice.
  if (problem) throw new Error(problem)
  return text
}

/** Many pages hide the browser's own field within or beside the button that opens it. */
const FIND_FILE_FIELD = `function () {
  let part = this
  const isFileField = (field) => field instanceof HTMLInputElement && field.type === 'file'
  const listControls = () => [part, ...part.querySelectorAll('a, button, input, select, textarea, [tabindex]')]
  while (part.parentElement && !listControls().some(isFileField)) part = part.parentElement
  const others = listControls().filter((each) => !each.contains(this) && !this.contains(each) && !isFileField(each))
  const fields = listControls().filter(isFileField)
  return others.length === 0 && fields.length === 1 && !fields[0].disabled ? fields[0] : null
}`

/**
 * The search climbs from the element until the part around it holds a file field. A button beside
 * a hidden field in one box finds it after one step up. If that box also holds a Cancel button, or
 * two file fields, the result is null, as it would be unclear what the files belong to.
 */
export async function upload(
  pane: Pane,
  place: ElementPlace,
  row: Row | undefined,
  files: string[],
): Promise<void> {
  const field = await findFrom(pane, place, FIND_FILE_FIELD)
  if (!field)
    throw new Error(
      'The element takes no files. Click it: if the page asks for files then, you learn how to give them.',
    )
  // The function does nothing in the page; the call is made for its handling of the row, and if it
  // fails, no file is set.
  await callInRow(pane, place, row, 'function () {}')
  // The files go to the field that was found, which may be another node than the element named by
  // the caller.
  await pane.protocol('DOM.setFileInputFiles', { files, backendNodeId: field.nodeId }, field.frameId)
}
