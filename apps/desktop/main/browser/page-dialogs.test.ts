import { expect, test } from 'vitest'
import { createDialogLimit } from './page-dialogs'

test('a page that asks without end is shown a few times, and again once its user does something in it', () => {
  const mayAsk = createDialogLimit()
  expect([1, 1, 1, 1, 1, 2, 2].map(mayAsk)).toEqual([true, true, true, false, false, true, true])
})
