/*
 * Plays the Git Bash step through on a gallery page: a second look that finds nothing, a browsed
 * path, a wrong path and at last the right one.
 */
import { expect, test } from 'vitest'
import { openGalleryPage } from '../../../../../tests/browser/app-page'

test('a newcomer without Git Bash says where it lies, and goes on to the models', async () => {
  const { page } = await openGalleryPage({ entry: 'onboarding-wizard', variant: 'Git Bash' })
  const press = (name: string) => page.getByRole('button', { name }).click()

  await press('Look again')
  await page.getByRole('button', { name: 'Look again' }).waitFor()
  await press('Browse…')
  const path = page.getByPlaceholder('Path of bash.exe')
  // Kept so that the good path can be entered again after the wrong one.
  const chosen = await path.inputValue()
  expect(chosen).toMatch(/bash\.exe$/)

  await path.fill('C:\\wrong')
  await press('Use this path')
  await page.getByText('No bash.exe').waitFor()
  await path.fill(chosen)
  // Editing alone has to clear the error. Unlike waitFor, count does not wait, so the text must be
  // gone by now.
  expect(await page.getByText('No bash.exe').count()).toBe(0)
  await press('Use this path')
  await page.getByText('Which models should the agent use?').waitFor()
})
