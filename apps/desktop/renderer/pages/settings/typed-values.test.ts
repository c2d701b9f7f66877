/*
 * Drives settings pages in a browser and checks that a save, or a change made elsewhere, touches
 * only the fields it concerns, while text that is typed but not yet saved stays. Each test opens
 * its own sample from the gallery.
 */
import { expect, test } from 'vitest'
import { openGalleryPage } from '../../../../../tests/browser/app-page'

test('a form takes over what another window saves, and keeps what is typed', async () => {
  const { page } = await openGalleryPage({ sample: 'proxy-settings' })
  const save = page.getByRole('button', { name: 'Save' })
  await page.getByLabel('HTTPS proxy').fill('typed:1')
  await save.click()
  // An address without a scheme is refused, and the form stays open for a second try.
  await page.getByText('Begin with http://').waitFor()
  await page.getByLabel('HTTPS proxy').fill('http://typed:1')
  await page.evaluate(async () => {
    await window.desktopApi.setNetworkProxySettings({ enabled: true, noProxy: 'intranet' })
    new BroadcastChannel('settings-changes').postMessage('page')
  })
  await expect.poll(() => page.getByLabel('Reach directly').inputValue()).toBe('intranet')
  expect(await page.getByLabel('HTTP proxy').inputValue()).toBe('')
  // From another machine, nothing tells the page.
  await page.evaluate(() =>
    window.desktopApi.setNetworkProxySettings({ enabled: true, noProxy: 'intranet,shop' }),
  )
  // The save must carry only what was typed here: the page was last told of 'intranet', yet
  // 'intranet,shop' has to survive.
  await save.click()
  await save.waitFor({ state: 'detached' })
  expect(await page.evaluate(() => window.desktopApi.getNetworkProxySettings())).toEqual({
    enabled: true,
    httpsProxy: 'http://typed:1',
    noProxy: 'intranet,shop',
  })
})

test('saving one setting of an extension leaves what is typed for another', async () => {
  const { page } = await openGalleryPage({ sample: 'engine-extensions' })
  const address = page.getByLabel('Shop address')
  const key = page.getByLabel('Access key')
  await key.fill('secret')
  await address.fill(' http://new ')
  await address.press('Enter')
  // Waits for the trimmed text, so that the key is looked at after Enter has taken effect.
  await expect.poll(() => address.inputValue()).toBe('http://new')
  expect(await key.inputValue()).toBe('secret')
})
