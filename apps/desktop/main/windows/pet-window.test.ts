/*
 * Drives the whole app to see how the pet's picture-in-picture window behaves when it is dragged,
 * reloaded, handed to another window and closed. The tests share one app and its first window, and
 * each relies on the pet being there when it starts, so they must run in order and leave it there.
 */
import { execFileSync } from 'node:child_process'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { getPetEnabled, getPetWindowBounds } from '@lumet/shared/config/app-settings'
import { startWholeApp, type WholeApp } from '../../../../tests/whole-app'
import type { Win } from '../../shell/shell-types'

let app: WholeApp
let first: Win

const PET = 'documentPictureInPicture.window'
/**
 * Without a pet window the chain gives undefined, which counts as false, so waiting for `false`
 * also succeeds when the window is gone altogether.
 */
const hasPet = (window: Win, wanted = true) =>
  app.until(window, `!!${PET}?.document.querySelector('[data-pet-state]') === ${wanted}`)
/**
 * The lower right corner: the position plus the outer size, rounded to whole pixels.
 */
const cornerOf = (window: Win) =>
  app.evaluate<number[]>(
    window,
    `[${PET}.screenX + ${PET}.outerWidth, ${PET}.screenY + ${PET}.outerHeight].map(Math.round)`,
  )
/** The page's new life may begin too soon for a look at its end. */
async function reload(window: Win): Promise<void> {
  // The mark lives in the old page's global object, so its absence shows that the new page has
  // taken over.
  await app.evaluate(window, `(globalThis.isOld = true)`)
  window.reload()
  await app.until(window, `!globalThis.isOld`)
}

beforeAll(async () => {
  app = await startWholeApp({ fallback: () => ({ text: 'Hello' }) })
  first = app.shell.windows()[0]!
  await app.until(first, `typeof desktopApi === 'object'`)
  await app.evaluate(first, `desktopApi.deferSetup()`)
  await app.evaluate(first, `desktopApi.setPetEnabled(true)`)
  await hasPet(first)
})

afterAll(() => app.end())

test('the pet keeps the corner that it was dragged to, also when its page loads anew', async () => {
  await vi.waitFor(async () => expect(await cornerOf(first)).toEqual([1576, 976]))
  const mouse = (...command: (string | number)[]) => execFileSync('xdotool', command.map(String))
  // A press that comes before the new window hears of the mouse would be lost.
  await vi.waitFor(async () => {
    // Two places in one go, so that each try really moves the pointer, even when it already rests
    // on the second.
    mouse('mousemove', 1529, 930, 'mousemove', 1530, 930)
    expect(await app.evaluate(first, `!!${PET}.document.querySelector("[data-pet-state]:hover")`)).toBe(true)
  })
  mouse('mousedown', 1)
  // The last step ends at 1330, 830, which is 200 to the left and 100 up. The corner goes from
  // 1576, 976 to 1376, 876 accordingly.
  for (let step = 1; step <= 10; step++) mouse('mousemove', 1530 - 20 * step, 930 - 10 * step)
  mouse('mouseup', 1)
  await vi.waitFor(async () => expect(await cornerOf(first)).toEqual([1376, 876]))
  await vi.waitFor(() => expect(getPetWindowBounds()).toEqual({ x: 1376, y: 876 }))
  await reload(first)
  await hasPet(first)
  await vi.waitFor(async () => expect(await cornerOf(first)).toEqual([1376, 876]))
})

test('the pet leaves the keys to the window that the user writes in', async () => {
  first.focus()
  await app.until(first, 'document.hasFocus()')
  await reload(first)
  await hasPet(first)
  // The focus might be taken only after the pet has appeared, so it is looked at once more after a
  // while.
  await new Promise((resolve) => setTimeout(resolve, 500))
  await app.until(first, 'document.hasFocus()')
})

test('there is one pet, which goes on in another window when its own closes', async () => {
  await app.evaluate(
    first,
    `desktopApi.openSessionInNewWindow(new URLSearchParams(location.search).get('workspaceId'), 's')`,
  )
  await vi.waitFor(() => expect(app.shell.windows()).toHaveLength(2))
  const second = app.shell.windows().find(({ id }) => id !== first.id)!
  await hasPet(second)
  await hasPet(first, false)
  second.destroy()
  await hasPet(first)
  // Closing the window that held the pet must not count as switching it off, and a late change of
  // the setting would need a moment to show.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(getPetEnabled()).toBe(true)
})

test('whoever closes its window switches it off', async () => {
  await app.evaluate(first, `${PET}.close()`)
  await app.until(first, `desktopApi.getPetEnabled().then((isOn) => !isOn)`)
  // Switched on again, the pet comes back in the same window.
  await app.evaluate(first, `desktopApi.setPetEnabled(true)`)
  await hasPet(first)
})
