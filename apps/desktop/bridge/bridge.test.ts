import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppPage, type AppPage } from '../../../tests/browser/app-page'
import { buildServerProgram, startServerProgram, type RunningServer } from '../../../tests/server-program'

let server: RunningServer
let remove: () => void
let app: AppPage

beforeAll(async () => {
  const program = await buildServerProgram()
  remove = program.remove
  server = await startServerProgram(program.programPath)
  app = await openAppPage({ server })
})
afterAll(async () => {
  await server.end('SIGTERM')
  remove()
})

test('a page has the desktopApi before its first script, and cannot change it', async () => {
  const state = await app.page.evaluate(async () => {
    'use strict'
    const { desktopApi } = window
    const descriptor = Object.getOwnPropertyDescriptor(window, 'desktopApi')!
    return {
      isFixed: !descriptor.configurable && !descriptor.writable && Object.isFrozen(desktopApi),
      isNestedFixed: Object.isFrozen(desktopApi.browserPane),
      status: (await desktopApi.getServerHomeDir(), await desktopApi.getTransportConnectionState()).status,
    }
  })
  expect(state).toEqual({ isFixed: true, isNestedFixed: true, status: 'connected' })
  expect(app.pageErrors).toEqual([])
})
