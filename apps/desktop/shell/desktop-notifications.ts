import { sessionBus, type SessionBus } from './session-bus'

export interface DesktopNotification {
  title: string
  body: string
  onClick: () => void
}

export interface NotifyingApp {
  name: string
  /** Of its `.desktop` file. */
  id: string
  iconFile: string
}

const NAME = 'org.freedesktop.Notifications'
const PATH = '/org/freedesktop/Notifications'

/** What is done when one is clicked, by the number that the desktop gave it. */
const clicks = new Map<number, () => void>()
const heard = new WeakSet<SessionBus>()

/**
 * Shows it in the app's own name: one of a page bears the browser's name, and begins with the page's address. False
 * where the desktop takes none.
 */
export async function notifyOnDesktop(
  { name, id, iconFile }: NotifyingApp,
  { title, body, onClick }: DesktopNotification,
): Promise<boolean> {
  const bus = await sessionBus().catch(() => undefined)
  if (!bus) return false
  hearClicks(bus)
  return new Promise((resolve) => {
    const onLost = () => resolve(false)
    bus.connection.once('end', onLost)
    const hints = [['desktop-entry', ['s', id]]]
    const message = {
      destination: NAME,
      path: PATH,
      interface: NAME,
      member: 'Notify',
      signature: 'susssasa{sv}i',
      // The desktop chooses for how long it shows it.
      body: [name, 0, iconFile, title, escapeMarkup(body), ['default', ''], hints, -1],
    }
    bus.invoke(message, (error, number: number) => {
      bus.connection.off('end', onLost)
      if (!error) clicks.set(number, onClick)
      resolve(!error)
    })
  })
}

function hearClicks(bus: SessionBus): void {
  if (heard.has(bus)) return
  heard.add(bus)
  bus.addMatch(`type='signal',interface='${NAME}'`, () => {})
  const on = (member: string, listener: (number: number) => void) =>
    bus.signals.on(bus.mangle(PATH, NAME, member), ([number]: [number]) => listener(number))
  on('ActionInvoked', (number) => clicks.get(number)?.())
  on('NotificationClosed', (number) => clicks.delete(number))
}

/** Desktops read the text as a bit of HTML. */
function escapeMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}
