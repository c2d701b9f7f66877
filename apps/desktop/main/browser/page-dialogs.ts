import type { ConfirmDialogSpec } from '@lumet/shared/protocol/client-capabilities'
import { i18n } from '@lumet/shared/i18n/setup'
import type { Pane } from '../../shell/shell-types'
import type { PageJournal } from './page/journal'

export interface PageDialog {
  url: string
  message: string
  type: 'alert' | 'confirm' | 'prompt' | 'beforeunload'
}

export interface DialogHost {
  journal: PageJournal
  /** Gives the button that the user pressed; nothing when nobody looks at the page. */
  ask: (question: ConfirmDialogSpec) => Promise<number | undefined>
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
  { journal, ask }: DialogHost,
): Promise<void> {
  const { type, message, url } = dialog
  const isAsked = type === 'alert' || type === 'confirm'
  const answer = isAsked ? await ask(describe(type, message, url)).catch(() => undefined) : undefined
  const accept = type === 'alert' || type === 'beforeunload' || answer === 1
  if (answer === undefined)
    journal.write('dialog', `${type}: ${message} (${accept ? 'accepted' : 'dismissed'})`)
  await pane.protocol('Page.handleJavaScriptDialog', { accept }).catch(() => {
    // The page has gone on by itself.
  })
}

function describe(type: 'alert' | 'confirm', detail: string, url: string): ConfirmDialogSpec {
  const message = i18n.t('browser.pageSays', { site: URL.canParse(url) ? new URL(url).host || url : url })
  const ok = i18n.t('common.ok')
  return type === 'alert'
    ? { message, detail, buttons: [ok], defaultId: 0, cancelId: 0 }
    : { message, detail, buttons: [i18n.t('common.cancel'), ok], defaultId: 1, cancelId: 0 }
}
