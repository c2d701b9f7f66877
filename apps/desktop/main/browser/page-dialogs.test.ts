import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { findBrowser } from '../../shell/find-browser'
import { PaneSet } from '../../shell/pane-set'
import { BrowserInstances } from './browser-instances'
import { createDialogLimit } from './page-dialogs'
import { goTo } from './page/navigation'

test('a page that asks without end is shown a few times, and again once its user does something in it', () => {
  const mayAsk = createDialogLimit()
  expect([1, 1, 1, 1, 1, 2, 2].map(mayAsk)).toEqual([true, true, true, false, false, true, true])
})

test('a page that asks again and again can be left', async () => {
  const command = { program: findBrowser(undefined), profile: join(homedir(), 'panes'), flags: [] }
  const panes = new PaneSet(() => command, 'http://127.0.0.1:1', join(homedir(), 'Downloads'))
  const shell = { openPane: panes.open.bind(panes) }
  const host = { shell, windows: {}, allowFile: () => Promise.resolve(false), onLink: () => {} }
  const pane = await new BrowserInstances(host as never).create().pane
  const site = createServer(({ url }, response) => {
    const script = url === '/asks' ? 'setInterval(() => { confirm(1); prompt(2) }, 10)' : ''
    response.setHeader('content-type', 'text/html').end(`<title>${url}</title><script>${script}</script>`)
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  const address = `http://localhost:${(site.address() as AddressInfo).port}`
  await goTo(pane, `${address}/asks`)
  await sleep(1000)
  expect(await goTo(pane, `${address}/next`)).toMatchObject({ title: '/next' })
  site.close()
  await panes.close()
})
