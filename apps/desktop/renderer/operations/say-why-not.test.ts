import { toast } from 'sonner'
import { expect, test } from 'vitest'
import { sayWhyNot } from './say-why-not'

test('one reason for many sessions is said once', () => {
  // Others may have said something here before.
  const before = toast.getToasts().length
  for (const reason of ['Cut off', 'Cut off', 'Gone']) sayWhyNot(new Error(reason), 'toast.settingNotSaved')
  expect(toast.getToasts()).toHaveLength(before + 2)
})
