import dbus from '@homebridge/dbus-native'

type Value = unknown[]

/** The part of the library that its own types leave out. */
interface SessionBus extends dbus.MessageBus {
  sendSignal(path: string, face: string, name: string, signature: string, body: Value): void
}

let present: SessionBus | undefined

/** The bus on which desktop programs talk with each other; nothing where there is none. */
function sessionBus(): SessionBus | undefined {
  if (present || process.platform !== 'linux' || !process.env.DBUS_SESSION_BUS_ADDRESS) return present
  const bus = (dbus as unknown as { sessionBus(): SessionBus }).sessionBus()
  const forget = () => (present = undefined)
  bus.connection.on('error', forget)
  bus.connection.on('end', forget)
  bus.connection.stream.unref()
  return (present = bus)
}

/** Docks show the number on the app's icon, for as long as the connection stands. */
export function showLauncherCount(desktopEntry: string, count: number): void {
  const values = [
    ['count', ['x', count]],
    ['count-visible', ['b', count > 0]],
  ]
  sessionBus()?.sendSignal('/', 'com.canonical.Unity.LauncherEntry', 'Update', 'sa{sv}', [
    `application://${desktopEntry}.desktop`,
    values,
  ])
}

/** Shows the file selected in the desktop's file manager; false when that can't. */
export function showInFileManager(fileUrl: string): Promise<boolean> {
  return new Promise((resolve) => {
    const bus = sessionBus()
    if (!bus) return resolve(false)
    const onLost = () => resolve(false)
    bus.connection.once('error', onLost)
    const message = {
      destination: 'org.freedesktop.FileManager1',
      path: '/org/freedesktop/FileManager1',
      interface: 'org.freedesktop.FileManager1',
      member: 'ShowItems',
      signature: 'ass',
      body: [[fileUrl], ''],
    }
    bus.invoke(message, (error) => {
      bus.connection.off('error', onLost)
      resolve(!error)
    })
  })
}
