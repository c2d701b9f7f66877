/** What the owner of the text field reaches it by. Offsets count the units of JavaScript's texts. */
export interface RichTextInputHandle {
  focus(): void
  blur(): void
  readonly value: string
  /** Of the last edit or the last `setSelectionRange`: moving the caret alone doesn't change it. */
  readonly selectionStart: number
  /** A collapsed caret at `start`. Before a new value, it is placed when that value is drawn. */
  setSelectionRange(start: number, end: number): void
  getBoundingClientRect(): DOMRect
  getCaretRect(): DOMRect | null
  readonly element: HTMLDivElement | null
}
