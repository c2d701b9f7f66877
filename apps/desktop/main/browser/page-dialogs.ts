import type { ConfirmDialogSpec } from '@lumet/shared/protocol/client-capabilities'
import { i18n } from '@lumet/shared/i18n/setup'
import type { AskedText, Pane } from '../../shell/shell-types'
import type { ElementPlace, ElementRefs } from './page/element-refs'
import type { PageJournal } from './page/journal'
import { KEPT_FOR_USER } from './page/navigation'

export interface PageDialog {
  url: string
  message: string
  type: 'alert' | 'confirm' | 'prompt' | 'beforeunload'
  defaultPrompt?: string
}

/** What the user said to a page; nothing when nobody looks at it. */
export interface UserAnswer {
  /** Whether they took the last of the buttons. */
  isYes: boolean
  texts?: string[]
}

export interface DialogHost {
  journal: PageJournal
  /** Whether an agent is about to leave what the user has typed. */
  keepsText: () => boolean
  ask: (question: ConfirmDialogSpec, texts?: AskedText[]) => Promise<UserAnswer | undefined>
}

/** How many questions in a row a page may put to its user, who could do nothing else meanwhile. */
const MAX_IN_A_ROW = 3

/** Whether a page's next dialog is shown: after some, only once the user has done something in the page. */
export function createDialogLimit(): (acts: number) => boolean {
  let [last, count] = [-1, 0]
  return (acts) => {
    count = acts === last ? count + 1 : 1
    last = acts
    return count <= MAX_IN_A_ROW
  }
}

/** The answers are those that nobody's would be. Once the user does something in the page, it may ask again. */
const ANSWER_ITSELF = `for (const [name, answer] of [['alert'], ['confirm', false], ['prompt', null]]) {
  const ask = window[name]
  window[name] = (...texts) => (navigator.userActivation.isActive ? ask.call(window, ...texts) : answer)
}`

/** For a page that asks without end: no other page could take its place, since it always waits for an answer. */
export function createSilencer(pane: Pane): () => void {
  let isUnderWay = false
  return () => {
    if (isUnderWay) return
    isUnderWay = true
    const done = () => (isUnderWay = false)
    pane.protocol('Runtime.evaluate', { expression: ANSWER_ITSELF }).then(done, done)
  }
}

/** A page stands still until its question is answered. */
export async function answerDialog(
  pane: Pane,
  dialog: PageDialog,
  { journal, ask, keepsText }: DialogHost,
): Promise<void> {
  const { type, message, defaultPrompt } = dialog
  const asked = type === 'prompt' ? [{ label: message, value: defaultPrompt }] : undefined
  const answer = await ask(describe(dialog), asked).catch(() => undefined)
  const isKept = !answer && type === 'beforeunload' && keepsText()
  const accept = answer ? answer.isYes : type === 'alert' || (type === 'beforeunload' && !isKept)
  const note = isKept ? KEPT_FOR_USER : `${type}: ${message} (${accept ? 'accepted' : 'dismissed'})`
  if (!answer) journal.write('dialog', note)
  const promptText = answer?.texts?.[0]
  await pane.protocol('Page.handleJavaScriptDialog', { accept, promptText }).catch(() => {
    // The page has gone on by itself.
  })
}

/** An agent gives files to the field itself, which many pages hide far from the button that opens it. */
export function noteFileChoice(
  { journal, refs }: { journal: PageJournal; refs: ElementRefs },
  field: ElementPlace,
): void {
  const ref = refs.name(field)
  refs.tell({ elements: [], documents: new Map() }, [{ ref, role: 'button', name: '', depth: 0 }])
  journal.write('dialog', `The page asks for files. To give them: upload ${ref} paths`)
}

function describe({ type, message: detail, url }: PageDialog): ConfirmDialogSpec {
  if (type === 'beforeunload') {
    return question(i18n.t('browser.leavePage'), i18n.t('browser.leavePageDetail'), i18n.t('browser.leave'))
  }
  const message = i18n.t('browser.pageSays', { site: nameSite(url) })
  const ok = i18n.t('common.ok')
  if (type === 'alert') return { message, detail, buttons: [ok], defaultId: 0, cancelId: 0 }
  return question(message, type === 'confirm' ? detail : undefined, ok)
}

/** With a way out, which Escape takes as well. */
export function question(message: string, detail: string | undefined, yes: string): ConfirmDialogSpec {
  return { message, detail, buttons: [i18n.t('common.cancel'), yes], defaultId: 1, cancelId: 0 }
}

export const nameSite = (url: string): string => (URL.canParse(url) && new URL(url).host) || url
