import type { ConfirmDialogSpec } from '@lumet/shared/protocol/client-capabilities'
import type { AskedText } from '../shell-types'

/** Like the page's own dialogs, in the colours of its theme. */
const STYLE = `
  dialog { box-sizing: border-box; width: min(28rem, calc(100vw - 2rem)); padding: 20px; border-radius: 12px; border: 0;
    background: var(--popover-solid, light-dark(#fff, #26272b)); color: var(--foreground, light-dark(#1c1d21, #f1f1f3));
    font-size: 14px; line-height: 1.45; box-shadow: 0 0 0 1px light-dark(#0001, #fff2), 0 16px 48px #0003; }
  dialog::backdrop { background: light-dark(#0004, #0008); }
  h2 { margin: 0 0 .5rem; font-size: 15px; font-weight: 600; }
  p { margin: 0; white-space: pre-wrap; overflow-wrap: anywhere; }
  .detail { margin-top: .5rem; opacity: .7; font-size: 13px; }
  .scrolling { max-height: 50vh; overflow: auto; }
  label { display: block; margin-top: 12px; font-size: 13px; }
  label span { display: block; max-height: 30vh; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere; }
  input { box-sizing: border-box; display: block; width: 100%; height: 32px; margin-top: 4px; padding: 0 10px; font: inherit;
    font-size: 14px; color: inherit; border: 1px solid light-dark(#0003, #fff3); border-radius: 6px; background: transparent; }
  footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 16px; }
  button { height: 32px; padding: 0 12px; border: 0; border-radius: 6px; font: inherit; font-weight: 500; color: inherit;
    background: color-mix(in oklab, currentColor 7%, transparent); }
  button:hover { background: color-mix(in oklab, currentColor 11%, transparent); }
  button.main { background: var(--foreground, light-dark(#1c1d21, #f1f1f3)); color: var(--background, light-dark(#fff, #1c1d21)); }
  button.main.warning { background: var(--destructive-solid, #b3382e); color: #fff; }
  button.main:hover { opacity: .88; }
  :is(button, input):focus-visible { outline: 2px solid var(--ring, #4c8dff); outline-offset: 2px; }
`

let openDialogs = 0

/** Until the user answers, keys are for the dialog alone. */
export const isAsking = (): boolean => openDialogs > 0

export interface DialogAnswer {
  /** The index of the button. */
  response: number
  texts: string[]
}

/** Asks the user in a dialog over the page, out of reach of the page's styles. */
export async function confirm(spec: ConfirmDialogSpec, asked: AskedText[] = []): Promise<DialogAnswer> {
  await leaveMenu()
  const returnCaret = keepCaret()
  const buttons = spec.buttons?.length ? spec.buttons : ['OK']
  const defaultId = spec.defaultId ?? 0
  // Without a button that cancels, the user has to choose one.
  const cancelId = spec.cancelId ?? (buttons.length === 1 ? 0 : undefined)

  const host = document.createElement('div')
  host.style.colorScheme = pageIsDark() ? 'dark' : 'light'
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(STYLE)
  root.adoptedStyleSheets = [sheet]
  const said = [spec.title, spec.message, spec.detail].filter(Boolean).join('\n')
  const dialog = element('dialog', { role: 'alertdialog', ariaLabel: said }, [
    ...(spec.title ? [element('h2', { textContent: spec.title })] : []),
    element('div', { className: 'scrolling' }, [
      element('p', { textContent: spec.message }),
      ...(spec.detail ? [element('p', { className: 'detail', textContent: spec.detail })] : []),
    ]),
  ])
  const fields = asked.map(({ value = '', isSecret }, index) =>
    element('input', { value, type: isSecret ? 'password' : 'text', autofocus: index === 0 }),
  )
  root.append(dialog)
  document.documentElement.append(host)

  return new Promise((resolve) => {
    const choose = (index: number) => {
      // Gives the focus back; taking the dialog away would lose it.
      dialog.close()
      host.remove()
      returnCaret()
      openDialogs--
      resolve({ response: index, texts: fields.map(({ value }) => value) })
    }
    const row = buttons.map((label, index) =>
      element('button', {
        textContent: label,
        // Enter in a field presses the one that submits.
        type: index === defaultId ? 'submit' : 'button',
        className: index === cancelId && buttons.length > 1 ? '' : `main ${spec.type ?? ''}`,
        autofocus: index === defaultId && fields.length === 0,
        onclick: () => choose(index),
      }),
    )
    // A web page may have written it: however long it is, who asks stays in view above.
    const labelled = fields.map((field, index) =>
      element('label', {}, [element('span', { textContent: asked[index]!.label }), field]),
    )
    const onsubmit = (event: SubmitEvent) => event.preventDefault()
    dialog.append(element('form', { onsubmit }, [...labelled, element('footer', {}, row)]))
    dialog.addEventListener('cancel', (event) => {
      event.preventDefault()
      if (cancelId !== undefined) choose(cancelId)
    })
    dialog.showModal()
    fields[0]?.select()
    openDialogs++
  })
}

/** A press in the dialog takes the caret out of the text, which gets only the focus back: what is typed would be lost. */
function keepCaret(): () => void {
  const field = document.activeElement
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) {
    const { selectionStart: start, selectionEnd: end } = field
    // Numbers and dates have none.
    return () => start !== null && document.activeElement === field && field.setSelectionRange(start, end)
  }
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined
  return () => {
    const { activeElement } = document
    if (!(activeElement instanceof HTMLElement && activeElement.isContentEditable)) return
    if (!range || !activeElement.contains(range.startContainer)) return
    selection?.removeAllRanges()
    selection?.addRange(range)
  }
}

/** The menu whose item asks gives the focus back once it has faded away; behind a dialog it could not. */
async function leaveMenu(): Promise<void> {
  const menu = document.activeElement?.closest('[role=menu]')
  for (let tries = 0; menu?.isConnected && tries < 30; tries++) await pause()
  if (menu) await pause()
}

const pause = () => new Promise((resolve) => setTimeout(resolve, 16))

function pageIsDark(): boolean {
  const root = document.documentElement
  return root.classList.contains('dark') || getComputedStyle(root).colorScheme === 'dark'
}

function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<HTMLElementTagNameMap[Name]>,
  children: (Node | string)[] = [],
): HTMLElementTagNameMap[Name] {
  const made = Object.assign(document.createElement(name), properties)
  made.append(...children)
  return made
}
