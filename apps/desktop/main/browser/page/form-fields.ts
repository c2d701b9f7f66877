import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace } from './element-refs'
import { callOn } from './elements'
import { pressKey } from './keys'

/** Makes the field ready to be typed over. Fields that open a picker of the browser's own take their value at once. */
const BEGIN_FILL = `function (value) {
  if (this.disabled || this.readOnly) return 'closed'
  this.focus()
  if (this instanceof HTMLInputElement && /^(date|time|datetime-local|month|week|color|range)$/.test(this.type)) {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(this, value)
    for (const type of ['input', 'change']) this.dispatchEvent(new Event(type, { bubbles: true }))
    return this.value === value ? 'done' : 'refused'
  }
  if (this instanceof HTMLInputElement || this instanceof HTMLTextAreaElement) {
    if (/^(checkbox|radio|file|button|submit|reset|image)$/.test(this.type)) return 'none'
    this.select()
  } else if (this.isContentEditable) getSelection().selectAllChildren(this)
  else return this.editContext ? 'editor' : 'none'
  return 'type'
}`

const PROBLEMS: Record<string, string> = {
  closed: 'The field takes no input now.',
  refused: 'The field does not take this value. A date is written as 2026-12-31, a time as 23:59.',
  none: 'The element is no field to type in.',
}

export async function fill(pane: Pane, place: ElementPlace, value: string): Promise<void> {
  const next = await callOn<string>(pane, place, BEGIN_FILL, value)
  if (PROBLEMS[next]) throw new Error(PROBLEMS[next])
  if (next === 'done') return
  // It draws its text itself, and takes no more than keys.
  if (next === 'editor') await pressKey(pane, 'Control+a')
  if (value) await pane.input({ insert: value })
  else await pressKey(pane, 'Delete')
}

const SELECT = `function (wanted) {
  if (!(this instanceof HTMLSelectElement)) return { problem: 'The element is no list to choose from.' }
  const options = [...this.options].filter((option) => !option.disabled)
  const option = options.find(({ value }) => value === wanted) ??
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
export async function select(pane: Pane, place: ElementPlace, value: string): Promise<string> {
  const { problem, text } = await callOn<{ problem?: string; text: string }>(pane, place, SELECT, value)
  if (problem) throw new Error(problem)
  return text
}

export async function upload(pane: Pane, place: ElementPlace, files: string[]): Promise<void> {
  const isFileField = `function () { return this instanceof HTMLInputElement && this.type === 'file' && !this.disabled }`
  if (!(await callOn<boolean>(pane, place, isFileField))) throw new Error('The element takes no files.')
  const { nodeId: backendNodeId, frameId } = place
  await pane.protocol('DOM.setFileInputFiles', { files, backendNodeId }, frameId)
}
