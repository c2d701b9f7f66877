import { guardBrowserKeys, isTextField } from './browser-keys'
import { confirm, isAsking } from './confirm-dialog'
import { connectToMain } from './main-link'
import { catchOutsideLinks } from './outside-links'
import type { PageLink } from './page-link'
import {
  ICON_PATH,
  OPEN_PATH,
  SEND_BINDING,
  type PageBoot,
  type PageMessage,
  type PageReceiver,
} from './page-protocol'
import { reportPageState } from './page-state'
import { trackPickedFiles } from './picked-files'
import { createWakeLock } from './wake-lock'

/** The main process puts it before the script; null in frames that run in a process of their own. */
declare const shellBoot: PageBoot | null

/**
 * Runs before any script of a page. What `publish` makes of the link to the main process becomes
 * properties of the app's own pages that their scripts can neither replace nor change.
 */
export function startPage(publish: (link: PageLink) => Record<string, unknown>): void {
  const scope = globalThis as Record<string, unknown>
  const binding = scope[SEND_BINDING] as (payload: string) => void
  delete scope[SEND_BINDING]
  const send = (message: PageMessage) => binding(JSON.stringify(message))

  const boot = shellBoot
  guardBrowserKeys(() => send({ kind: 'closeKey' }), isAsking)
  if (window !== window.top) {
    for (const event of ['focus', 'blur']) addEventListener(event, () => send({ kind: 'frameFocus' }))
    return
  }
  if (!boot || !location.href.startsWith(`${boot.origin}/`) || location.pathname === OPEN_PATH) return

  const { answer, hear, ...requests } = connectToMain(boot, send)
  const { getFilePath, ...files } = trackPickedFiles((id, count) => send({ kind: 'files', id, count }))
  const receiver: PageReceiver = {
    answer,
    hear,
    ...files,
    confirm,
    keepAwake: createWakeLock(),
    ...reportPageState(send),
    notify(id, title, body) {
      const notification = new Notification(title, { body, icon: ICON_PATH })
      notification.onclick = () => {
        notification.close()
        send({ kind: 'notificationClick', id })
      }
    },
  }
  Object.defineProperty(globalThis, boot.receiver, { value: receiver })

  catchOutsideLinks((url) => send({ kind: 'link', url }))
  // In text fields the browser's menu also corrects words.
  addEventListener('contextmenu', (event) => {
    if (!isTextField(event.target)) event.preventDefault()
  })
  addEventListener('DOMContentLoaded', showIcon)
  send({ kind: 'loaded' })

  const published = publish({ windowId: boot.windowId, ...requests, getFilePath })
  for (const [name, value] of Object.entries(published)) {
    const frozen = typeof value === 'object' && value !== null ? Object.freeze(value) : value
    Object.defineProperty(globalThis, name, { value: frozen, enumerable: true })
  }
}

/** The window shows its page's icon. */
function showIcon(): void {
  if (document.querySelector('link[rel=icon]')) return
  document.head.append(Object.assign(document.createElement('link'), { rel: 'icon', href: ICON_PATH }))
}
