/*
 * Runs the app's page in a browser against a real server and checks what the resource pages show
 * as well as what ends up in the workspace folders. Two workspaces are made once: Shop is filled
 * by writing files straight into its folder, Archive receives what is sent to it. The tests share
 * that server and those folders, so whatever one of them leaves on disk is there for the next.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { appendAutomationHistoryEntry } from '@lumet/shared/automations/history/history-store'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../tests/browser/app-page'
import type { ModelEndpoint } from '../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine, type Running } from '../../../../tests/running-server'
import type { RunningServer } from '../../../../tests/server-program'

let server: RunningServer
let restart: Running['restart']
let model: ModelEndpoint
let shopId: string
let shop: string
let archive: string

/**
 * Writes below the folder of Shop, making missing parent folders first. A string is written as it
 * stands, as for `SKILL.md`; anything else becomes JSON.
 */
const put = (path: string, content: unknown) => {
  mkdirSync(dirname(join(shop, path)), { recursive: true })
  writeFileSync(join(shop, path), typeof content === 'string' ? content : JSON.stringify(content))
}
/**
 * Reads the file itself and not the page, so the checks cover what was really stored.
 */
const readAutomations = (root: string) =>
  JSON.parse(readFileSync(join(root, 'automations.json'), 'utf8')) as {
    automations: Record<string, { id: string; name: string; enabled?: boolean }[]>
  }

beforeAll(async () => {
  const running = await startServerWithEngine()
  ;({ server, restart, model } = running)
  shopId = await createWorkspace(server, 'Shop')
  const archiveId = await createWorkspace(server, 'Archive')
  const client = createNodeRpcClient(server.url, { token: server.token })
  // `createWorkspace` hands back ids, but the tests need folders, so the root paths are asked for
  // over a client that is closed right after.
  const workspaces = (await client.invoke('workspaces:get')) as { id: string; rootPath: string }[]
  client.destroy()
  const rootOf = (id: string) => workspaces.find((workspace) => workspace.id === id)!.rootPath
  ;[shop, archive] = [rootOf(shopId), rootOf(archiveId)]

  // The server program is started with the Node that runs the tests. Its path hangs on the current
  // directory, which must be the one that holds `tests`.
  const mcp = {
    transport: 'stdio',
    command: process.execPath,
    args: [join(process.cwd(), 'tests/mcp-server.mjs')],
  }
  const times = { enabled: true, createdAt: 1, updatedAt: 1 }
  // Both sources are built from this one object; Atlas replaces only what tells it apart.
  const wiki = { id: 'w', slug: 'wiki', name: 'Team wiki', provider: 'wiki', type: 'mcp', mcp, ...times }
  put('sources/wiki/config.json', { ...wiki, connectionStatus: 'connected' })
  put('sources/atlas/config.json', {
    ...wiki,
    id: 'a',
    slug: 'atlas',
    name: 'Atlas',
    connectionStatus: 'connected',
  })
  // Nothing has checked these rules.
  put('sources/wiki/permissions.json', { allowedMcpPatterns: ['select', null, { pattern: 7 }] })
  put('skills/sql-style/SKILL.md', '---\nname: SQL style\ndescription: Ours\n---\n\nWrite capitals.\n')
  const action = { type: 'prompt', prompt: 'Count the orders' }
  put('automations.json', {
    automations: {
      SchedulerTick: [
        { id: 'aaaaaa', name: 'Morning', cron: '0 9 * * *', actions: [action] },
        { id: 'bbbbbb', name: 'Evening', cron: '0 18 * * *', actions: [action] },
      ],
    },
  })
  // Vitest calls a function returned from `beforeAll` once the tests of the file are done, which
  // ends the server.
  return running.end
})

/**
 * `hasText` finds a part of the text in either case, so the names used in one list must not
 * contain each other.
 */
const row = (page: Page, name: string) => page.getByRole('option').filter({ hasText: name })
const choose = async (page: Page, name: string, item: string) => {
  await row(page, name).click({ button: 'right' })
  await page.getByRole('menuitem', { name: item }).click()
}
/**
 * Waits until the dialog is gone, as it would otherwise still be in the way of the next click.
 */
const send = async (page: Page, name: string) => {
  await choose(page, name, 'Send to workspace')
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Archive' }).click()
  await dialog.getByRole('button', { name: 'Send', exact: true }).click()
  await dialog.waitFor({ state: 'detached' })
}

test('sources, skills and automations are looked at, copied to another workspace, switched and deleted', async () => {
  const { page, pageErrors } = await openAppPage({ server, workspaceId: shopId })
  const show = (view: RegExp) => page.getByRole('button', { name: view }).click()

  const answer = (button: string) =>
    page.getByRole('dialog').getByRole('button', { name: button, exact: true }).click()

  await show(/^Sources/)
  await page.getByRole('button', { name: 'Atlas' }).click()
  await page.getByRole('menuitem', { name: 'Delete source' }).click()
  await answer('Delete')
  await page.getByRole('row', { name: 'Ask drop_table' }).waitFor()
  // Of the three seeded patterns only `select` is a usable one. The `null` and the number beside
  // it must not keep the rows from showing.
  await page.getByRole('row', { name: 'Allowed select' }).waitFor()
  await send(page, 'Team wiki')
  await page.getByText('Sent Team wiki to Archive').waitFor()
  expect(existsSync(join(archive, 'sources/wiki/config.json'))).toBe(true)
  // The same source sent a second time must be refused with a message, as the slug is taken in
  // Archive by now.
  await send(page, 'Team wiki')
  await page.getByText('Team wiki already exists in Archive').waitFor()
  // Cancel has to leave the folder alone; only the confirmed deletion below may remove it.
  await choose(page, 'Team wiki', 'Delete source')
  await answer('Cancel')
  expect(existsSync(join(shop, 'sources/wiki'))).toBe(true)
  await choose(page, 'Team wiki', 'Delete source')
  await answer('Delete')
  await page.getByText('No sources yet').first().waitFor()
  expect(existsSync(join(shop, 'sources/wiki'))).toBe(false)

  await show(/^Skills/)
  await row(page, 'SQL style').click()
  await page.getByText('Write capitals.').waitFor()
  await page.getByRole('switch', { name: 'Disable skill' }).click()
  // The switch is named after what a click would do, so "Enable skill" appearing shows that the
  // skill is now off.
  await page.getByRole('switch', { name: 'Enable skill' }).waitFor()
  await page.getByRole('button', { name: 'New chat' }).first().click()
  for (const mark of ['@', '/']) {
    await page.getByRole('textbox').fill(mark)
    // `count()` does not wait. Seeing another skill's row first makes sure that the list is
    // filled, otherwise a count of 0 would prove nothing.
    await row(page, 'tavrel-ontology').waitFor()
    expect(await row(page, 'SQL style').count()).toBe(0)
  }
  await page.getByRole('textbox').fill('')
  await show(/^Skills/)
  await send(page, 'SQL style')
  await page.getByText('Sent SQL style to Archive').waitFor()
  const skillFolder = join(shop, 'skills/sql-style')
  await choose(page, 'SQL style', 'Delete skill')
  await answer('Cancel')
  expect(existsSync(skillFolder)).toBe(true)
  await choose(page, 'SQL style', 'Delete skill')
  await answer('Delete')
  // The page gives no message to wait for here, so the folder is polled until it is gone.
  await expect.poll(() => existsSync(skillFolder)).toBe(false)

  await show(/^Automations/)
  // This is the seeded `0 9 * * *` in words: minute 0, hour 9, every day.
  await page.getByText('Daily at 09:00').waitFor()
  await page.getByRole('button', { name: 'Edit: When' }).click()
  await page.getByRole('textbox', { name: 'What would you like to change?' }).fill('At ten')
  // While the edit of Morning is open, a run of Evening is recorded and the file is written again
  // with the same content. Evening then moves to the top of the list, and the text sent with Enter
  // must still be about Morning.
  appendAutomationHistoryEntry(shop, { id: 'bbbbbb', ts: Date.now(), ok: true })
  put('automations.json', readAutomations(shop))
  await page.locator('[role=option]:first-child', { hasText: 'Evening' }).waitFor()
  await page.keyboard.press('Enter')
  // The requests are searched as JSON text, which has no raw line breaks, so `.*` can reach from
  // the name to the typed words.
  await expect.poll(() => JSON.stringify(model.requests)).toMatch(/The automation .{2}Morning.*At ten/)
  await show(/^Automations/)
  await send(page, 'Morning')
  await page.getByText('Sent Morning to Archive').waitFor()
  // `toMatchObject` also compares the length of an array: Archive must hold Morning and nothing
  // else.
  expect(readAutomations(archive).automations.SchedulerTick).toMatchObject([{ name: 'Morning' }])
  await choose(page, 'Evening', 'Disable')
  // Evening stands first in the list on the page but is still second in the file, hence index 1.
  await expect.poll(() => readAutomations(shop).automations.SchedulerTick![1]!.enabled).toBe(false)
  await choose(page, 'Morning', 'Delete')
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => readAutomations(shop).automations.SchedulerTick).toMatchObject([{ id: 'bbbbbb' }])

  const { automations } = readAutomations(shop)
  const [evening] = automations.SchedulerTick!
  // The copies take over `enabled: false` from Evening, which was switched off above. Each needs
  // an id of its own.
  const night = { ...evening, id: 'cccccc', name: 'Night' }
  const dawn = { ...evening, id: 'dddddd', name: 'Dawn' }
  put('automations.json', { automations: { SchedulerTick: [evening, night, dawn] } })
  // Evening is on show and so counts as marked already. Night and Dawn make three, and the click
  // on Evening takes it off again, which leaves two.
  for (const name of ['Night', 'Dawn', 'Evening']) await row(page, name).click({ modifiers: ['Control'] })
  await page.getByText('Automations selected: 2').waitFor()
  // Taken off again, it is no longer marked, though its page was on show.
  expect(await row(page, 'Evening').getAttribute('aria-selected')).toBe('false')
  // Only Evening is left in the file, and it is switched off, so the page must say that it is
  // paused. Afterwards Night comes back switched on, but with hour 25, which no day has.
  put('automations.json', { automations })
  await page.getByText('Automation paused').waitFor()
  put('automations.json', {
    automations: { SchedulerTick: [{ ...night, enabled: true, cron: '0 25 * * *' }] },
  })
  await page.getByText('This automation never runs').waitFor()
  // Checked last, so that it covers errors from all the steps above.
  expect(pageErrors).toEqual([])
})

test('a skill that came to a workspace meanwhile is there when one returns', async () => {
  const { page } = await openAppPage({ server, workspaceId: shopId })
  const visit = async (name: string) => {
    const group = page.getByRole('region', { name })
    await group.getByText(name).hover()
    await group.getByRole('button', { name: 'New chat' }).click()
    // The workspace must be marked as the current one before Skills is opened, or the list looked
    // at could still be that of the workspace just left.
    await page.locator('section [aria-current]', { hasText: name }).waitFor()
    await page.getByRole('button', { name: /^Skills/ }).click()
  }
  put('skills/early/SKILL.md', '---\nname: Early\ndescription: Ours\n---\n\nBe early.\n')
  await page.getByRole('button', { name: /^Skills/ }).click()
  await row(page, 'Early').waitFor()
  await visit('Archive')
  await row(page, 'Early').waitFor({ state: 'detached' })
  // Written while Archive is on show, so Shop can list it only if its skills are brought up to
  // date on the way back.
  put('skills/late/SKILL.md', '---\nname: Late\ndescription: Ours\n---\n\nBe late.\n')
  await visit('Shop')
  await row(page, 'Late').waitFor()
})

test('a skill that came while the line was cut stands in the list', async () => {
  put('skills/charts/SKILL.md', '---\nname: Charts\ndescription: Ours\n---\n\nUse few colours.\n')
  const { page } = await openAppPage({ server, workspaceId: shopId })
  await page.getByRole('button', { name: /^Skills/ }).click()
  await row(page, 'Charts').waitFor()
  // The server is down while the next skill is written, so it cannot report that change as it
  // happens. The open page has to catch up by itself once the line is back.
  await server.end('SIGTERM')
  put('skills/letters/SKILL.md', '---\nname: Letters\ndescription: Ours\n---\n\nBe brief.\n')
  // The page was opened with the old token, so the new server has to accept the same one.
  await restart({ LUMET_SERVER_TOKEN: server.token })
  await row(page, 'Letters').waitFor()
})
