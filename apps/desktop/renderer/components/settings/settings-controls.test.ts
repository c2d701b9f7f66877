/*
 * Drives the settings-controls sample in a browser page as a user would, by mouse and keyboard,
 * and checks the menu, the switches and the notes field in turn. The steps build on each other, as
 * the city picked in one is the trigger's name in the next.
 */
import { expect, test } from 'vitest'
import { openGalleryPage } from '../../../../../tests/browser/app-page'

test('the controls of settings say what the user picked, and nothing else', async () => {
  const { page, pageErrors } = await openGalleryPage({ sample: 'settings-controls' })
  // Hover reports arrive as console lines, so an undefined one is collected as the text
  // 'undefined'.
  const heard: string[] = []
  page.on('console', (line) => {
    const [, value] = /hover called: (.*)/.exec(line.text()) ?? []
    if (value) heard.push(value)
  })

  // The search has to ignore case and look into descriptions to leave a single match to hover.
  // Escape then closes the menu under the pointer, which must report undefined exactly once.
  await page.getByRole('button', { name: 'City: Oslo' }).click()
  await page.keyboard.type('of OSLO')
  await page.getByRole('button', { name: /The time of/ }).hover()
  await page.keyboard.press('Escape')
  await expect.poll(() => heard).toEqual(['oslo', 'undefined'])
  await page.getByRole('button', { name: 'City: Oslo' }).click()
  await page.getByRole('button', { name: 'Lima The time of Lima' }).click()
  await page.getByRole('button', { name: 'City: Lima' }).click()
  await page.keyboard.type('oslo')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'City: Oslo' }).waitFor()

  // Forced, so that the click is made without waiting for the element to become enabled.
  await page.getByText('A disabled one').click({ force: true })
  expect(await page.getByRole('switch', { name: 'A disabled one' }).isChecked()).toBe(true)
  await page.getByText('Its text flips it too').click()
  expect(await page.getByRole('switch', { name: 'A switch' }).isChecked()).toBe(false)

  await page.getByLabel('Notes').fill('🙂'.repeat(6))
  await page.getByText('12/10').waitFor()
  expect(await page.getByLabel('Notes').getAttribute('aria-invalid')).toBe('true')
  expect(pageErrors).toEqual([])
})
