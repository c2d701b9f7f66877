/*
 * Tests the knowledge base from its helpers up to the whole app. The first two tests call the
 * functions for tags and new documents directly. The others share one running server and
 * workspace, and use the app in a browser; a small web server stands in for a page to fetch. Their
 * order matters: the first of these two expects a single base at the start and removes its own,
 * while the second leaves one behind.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { invoke } from '@lumet/shared/protocol/contract'
import { DATA_SOURCES } from '@lumet/shared/protocol/contracts/data-sources'
import { KNOWLEDGE_BASE } from '@lumet/shared/protocol/contracts/knowledge-base'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServer, type Running } from '../../../../../tests/running-server'
import { parseTags, splitTags } from './document-tags'
import { NO_DOCUMENT, toAddCall } from './new-document'

test('typed tags are parted at commas of both kinds, and kept ones read from any text', () => {
  // Between the comma and the mark after it there is just a space, which is trimmed to nothing and
  // dropped.
  expect(splitTags('口径，活跃用户, 、指标')).toEqual(['口径', '活跃用户', '指标'])
  // In turn: an empty text, numbers that become strings, JSON that isn't a list, and text that
  // isn't JSON.
  expect(['', '[1,2]', '{"a":1}', 'no list'].map(parseTags)).toEqual([[], ['1', '2'], [], []])
})

test('only addresses of the web, named files and titled texts are added, the text as it was typed', () => {
  // The tags hold no more than a comma and spaces, so the expected arguments below show that such
  // tags aren't sent.
  const add = (origin: 'text' | 'file' | 'url', typed: object) =>
    toAddCall('b1', origin, { ...NO_DOCUMENT, tags: ' , ', ...typed })
  const refused = '请填写 http/https URL'
  for (const url of ['', 'example.com', 'ftp://example.com', 'file:///etc/passwd', 'javascript://x'])
    expect(add('url', { url })).toEqual({ error: refused })
  // The scheme is matched in any case and the spaces around are cut, but the address is passed on
  // as it was written.
  expect(add('url', { url: ' HTTPS://example.com ' })).toEqual({
    tool: 'kb_add_document_from_url',
    args: { base_id: 'b1', url: 'HTTPS://example.com' },
  })
  // Quotes around a path are taken off, while the space within it stays.
  expect(add('file', { path: '"C:\\a b.md"' })).toMatchObject({ args: { path: 'C:\\a b.md' } })
  expect(add('file', { path: ' ', title: 'A' })).toEqual({ error: '请填写本地文件路径' })
  // A line break alone doesn't count as content.
  expect(add('text', { title: 'A', content: '\n' })).toEqual({ error: '请填写标题与内容' })
  // The title is trimmed, the content isn't: its blank lines at both ends arrive unchanged.
  expect(add('text', { title: ' A ', content: '\n\nB\n' })).toMatchObject({
    args: { title: 'A', content: '\n\nB\n' },
  })
})

let running: Running
let workspaceId: string
let site: string
/**
 * Read anew at each request, so a test can change the page between two fetches.
 */
let siteText = '<title>Shipping</title><h1>Costs</h1><p>Parcels cost five euros.</p>'

beforeAll(async () => {
  running = await startServer()
  workspaceId = await createWorkspace(running.server, 'Shop')
  // Port 0 lets the system choose a free one, which can be read once the server listens.
  const web = createServer((_request, response) =>
    response.setHeader('Content-Type', 'text/html').end(siteText),
  ).listen(0, '127.0.0.1')
  await new Promise((resolve) => web.once('listening', resolve))
  site = `http://127.0.0.1:${(web.address() as AddressInfo).port}/`
  // Vitest runs a function returned from beforeAll after the tests of the file.
  return async () => {
    web.close()
    await running.end()
  }
})

test('a user keeps a knowledge base and tries what is found in it', async () => {
  const { page, pageErrors } = await openAppPage({ server: running.server, workspaceId })
  const shoot = async (name: string) => {
    // Pictures are taken just when SHOTS names a folder for them.
    if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/knowledge-${name}.png` })
  }
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  const dialog = page.getByRole('dialog')
  await page.getByRole('button', { name: 'Knowledge base', exact: true }).click()
  // The one that is there before the user has made any.
  await page.getByText('1 个知识库').waitFor()
  await button('新建知识库').click()
  // Still without a name, so this must be refused and leave the dialog open for the next step.
  await dialog.getByRole('button', { name: '创建' }).click()
  await page.getByText('请填写名称').waitFor()
  // Quotes and a backslash must come through the call and back unharmed, as the next lines check.
  await dialog.getByLabel('名称').fill(`Terms '"\\`)
  await dialog.getByRole('button', { name: '创建' }).click()
  await page.getByText('知识库已创建').waitFor()
  await page.getByText(`Terms '"\\ · 0 文档 / 0 分段`).waitFor()

  await button('录入文档').click()
  await dialog.getByLabel('标题', { exact: true }).fill('Users')
  // Two headings, hence the two passages in the message.
  await dialog.getByLabel('内容').fill('### Active user\nBought something.\n\n### Guest\nHas no account.')
  await dialog.getByLabel('标签').fill('users')
  await shoot('add')
  await dialog.getByRole('button', { name: '录入' }).click()
  await page.getByText('已录入，切分为 2 个分段').waitFor()

  await button('录入文档').click()
  await dialog.getByRole('radio', { name: '网页 URL' }).click()
  await dialog.getByLabel('网页地址').fill(site)
  await dialog.getByRole('button', { name: '录入' }).click()
  await page.getByText('已录入，切分为 1 个分段').waitFor()
  // Two headings instead of one, and no title element: fetching again must give two passages and
  // keep the title Shipping.
  siteText = '<h1>Costs</h1><p>Free.</p><h1>Time</h1><p>Two days.</p>'
  await button('重新抓取来源 URL 并替换分段').click()
  await page.getByText('已重抓「Shipping」，2 个分段').waitFor()

  await page.getByRole('button', { name: 'Users', exact: true }).click()
  await page.getByText('Has no account.').waitFor()
  await shoot('documents')
  // The last one belongs to the passage about guests, for which the search below then looks in
  // vain.
  await button('停用').last().click()
  await page.getByText('分段已停用').waitFor()
  await page.getByText('Has no account.').waitFor({ state: 'detached' })

  await button('Delete: Shipping').click()
  await dialog.getByRole('button', { name: 'Delete' }).press('Enter')
  // Both the row and the question must be gone, while the other document stays.
  await button('Delete: Shipping').waitFor({ state: 'detached' })
  await dialog.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Users', exact: true }).waitFor()
  // The keyboard goes on in the panel.
  await page.keyboard.press('Tab')
  // Focus was in a dialog that no longer exists. The next Tab must still land within a panel.
  expect(await page.evaluate(() => document.activeElement?.closest('[data-panel]') !== null)).toBe(true)

  await page.getByRole('radio', { name: '召回测试' }).click()
  // Limits the search to this base, so that a hit elsewhere can't spoil the expected miss.
  await page.getByRole('checkbox').check()
  const ask = async (question: string) => {
    await page.getByPlaceholder('输入问题或关键词').fill(question)
    await page.keyboard.press('Enter')
  }
  // These words occur in the disabled passage, so finding nothing proves that it is left out.
  await ask('guest account')
  await page.getByText('无命中（mode=bm25）').waitFor()
  await ask('bought')
  await page.getByText(/Users \/ .*Active user/).waitFor()
  await shoot('recall')

  await button('删除库').click()
  await dialog.getByRole('button', { name: 'Delete' }).click()
  await page.getByText('知识库已删除').waitFor()
  await page.getByText('1 个知识库').waitFor()
  // The base that remains can't be added to, so its page has no such button.
  expect(await button('录入文档').count()).toBe(0)
  expect(pageErrors).toEqual([])
})

test('what two people bind a knowledge base to at a time holds for both', async () => {
  const { server } = running
  // A second client of the same workspace, which acts without a browser as the other person.
  const colleague = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  const kb = (tool: string, args = {}) => invoke(colleague, KNOWLEDGE_BASE.callTavrelKbTool, tool, args)
  const add = async (name: string) => {
    const connection = { host: name, port: 5432, user: 'ann', password: 'x', database: 'shop' }
    return (await invoke(colleague, DATA_SOURCES.createTavrelDataSource, { name, ...connection })).id
  }
  const sources = [await add('North'), await add('South'), await add('West')]
  const { base_id } = ((await kb('kb_create_base', { name: 'Terms' })) as { data: { base_id: string } }).data
  const bind = (datasource_keys: string[]) => kb('kb_set_base_datasource_keys', { base_id, datasource_keys })
  // The base starts out bound to North alone.
  await bind(sources.slice(0, 1))
  const { page } = await openAppPage({ server, workspaceId })
  await page.getByRole('button', { name: 'Knowledge base', exact: true }).click()
  await page.getByRole('button', { name: /绑定数据源.*Terms/ }).click()
  const dialog = page.getByRole('dialog')
  // Ticked but not saved yet, when the colleague moves the binding from North to South.
  await dialog.getByLabel('West').check()
  await bind(sources.slice(1, 2))
  // A box that the user hasn't touched follows the stored binding even while the dialog is open.
  // Saving before this shows would send the old state.
  await expect.poll(() => dialog.getByLabel('South').isChecked()).toBe(true)
  await dialog.getByRole('button', { name: '保存' }).click()
  await dialog.waitFor({ state: 'detached' })
  // South comes from the colleague and West from the user. North must not return, though it was
  // bound when the dialog opened.
  expect(await kb('kb_list_bases')).toMatchObject({
    data: expect.arrayContaining([
      expect.objectContaining({ id: base_id, datasource_keys: sources.slice(1) }),
    ]) as unknown,
  })
  colleague.destroy()
})
