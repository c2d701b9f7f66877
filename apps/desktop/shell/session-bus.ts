import type dbus from '@homebridge/dbus-native'
import type { EventEmitter } from 'node:events'

type Value = unknown[]

/** The part of the library that its own types leave out. */
export interface SessionBus extends dbus.MessageBus {
  /** Each signal that was asked for with `addMatch`, under its mangled name. */
  signals: EventEmitter
  mangle(path: string, face: string, name: string): string
  addMatch(rule: string, callback: () => void): void
  sendSignal(path: string, face: string, name: string, signature: string, body: Value): void
}

let present: Promise<SessionBus> | undefined

/** The bus on which desktop programs talk with each other; nothing where there is none. */
export async function sessionBus(): Promise<SessionBus | undefined> {
  if (process.platform !== 'linux' || !process.env.DBUS_SESSION_BUS_ADDRESS) return undefined
  return (present ??= connect().catch((error) => {
    present = undefined
    throw error
  }))
}

async function connect(): Promise<SessionBus> {
  // Its library would keep the first window waiting.
  const { default: library } = await import('@homebridge/dbus-native')
  const bus = (library as unknown as { sessionBus(): SessionBus }).sessionBus()
  const forget = () => (present = undefined)
  bus.connection.on('error', forget)
  bus.connection.on('end', forget)
  bus.connection.stream.unref()
  return bus
}

/** Docks show the number on the app's icon, for as long as the connection stands. */
export async function showLauncherCount(desktopEntry: string, count: number): Promise<void> {
  const values = [
    ['count', ['x', count]],
    ['count-visible', ['b', count > 0]],
  ]
  const bus = await sessionBus()
  bus?.sendSignal('/', 'com.canonical.Unity.LauncherEntry', 'Update', 'sa{sv}', [
    `application://${desktopEntry}.desktop`,
    values,
  ])
}

/** Shows the file selected in the desktop's file manager; false when that can't. */
export async function showInFileManager(fileUrl: string): Promise<boolean> {
  const bus = await sessionBus().catch(() => undefined)
  if (!bus) return false
  return new Promise((resolve) => {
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
