/*
 * Starts a private message bus, sends a notification while nobody serves it, then plays the
 * desktop on the same bus and sends it again. Without `dbus-daemon` the test is skipped.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { afterAll, expect, test, vi } from 'vitest'
import { notifyOnDesktop } from './desktop-notifications'
import { findCommand } from '../../../scripts/setup.mjs'

/** Plays the desktop's side of the bus, which most machines have. */
const daemon = findCommand(['dbus-daemon'])
const bus = daemon && spawn(daemon, ['--session', '--nofork', '--print-address'])
afterAll(() => void (bus && bus.kill()))

interface Exporter {
  requestName(name: string, flags: number, callback: () => void): void
  exportInterface(object: object, path: string, description: object): void
}

test.skipIf(!bus)('a notification bears the name of the app, and its click comes back', async () => {
  const [address] = (await once((bus as { stdout: NodeJS.EventEmitter }).stdout, 'data')) as [Buffer]
  // Must be set before the first call, which connects to the bus.
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address.toString().trim())
  const app = { name: 'Shop', id: 'shop', iconFile: '/icon.png' }
  const notification = { title: 'Chat', body: 'a < b & c', onClick: vi.fn() }
  // Nobody owns the notification service yet, so the call fails and the answer is false.
  expect(await notifyOnDesktop(app, notification)).toBe(false)

  const { default: library } = await import('@homebridge/dbus-native')
  const desktop = (library as unknown as { sessionBus(): Exporter }).sessionBus()
  const shown: unknown[][] = []
  const service = {
    Notify: (...args: unknown[]) => {
      shown.push(args.slice(0, 6))
      // The click waits until the reply has arrived: only then is the handler stored under number
      // 7, and an earlier signal would find none.
      setTimeout(() => service.emit('ActionInvoked', 7, 'default'), 50)
      return 7
    },
    // Exporting the object wraps this function, and the wrapper sends the signal over the bus.
    emit: (..._signal: unknown[]) => {},
  }
  const name = 'org.freedesktop.Notifications'
  desktop.exportInterface(service, '/org/freedesktop/Notifications', {
    name,
    methods: { Notify: ['susssasa{sv}i', 'u'] },
    signals: { ActionInvoked: ['us', 'id', 'key'] },
  })
  await new Promise<void>((resolve) => desktop.requestName(name, 0, resolve))
  expect(await notifyOnDesktop(app, notification)).toBe(true)
  expect(shown).toEqual([['Shop', 0, '/icon.png', 'Chat', 'a &lt; b &amp; c', ['default', '']]])
  await vi.waitFor(() => expect(notification.onClick).toHaveBeenCalledOnce())
})
