/*
 * Feeds failures to `sayWhyNot` and counts the notices sonner then holds, as equal title and
 * description share one id.
 */
import { CONNECTION_LOST } from '@lumet/shared/protocol/connection-state'
import { CodedError } from '@lumet/shared/protocol/rpc-contracts'
import { toast } from 'sonner'
import { expect, test } from 'vitest'
import { sayWhyNot } from './say-why-not'

test('one reason for many sessions is said once', () => {
  // Others may have said something here before.
  const before = toast.getToasts().length
  for (const reason of ['Cut off', 'Cut off', 'Gone']) sayWhyNot(new Error(reason), 'toast.settingNotSaved')
  const lost = new CodedError(CONNECTION_LOST, 'Not connected (channel: sessions:command)')
  sayWhyNot(lost, 'toast.settingNotSaved')
  const said = toast.getToasts().slice(before)
  // Four calls, three notices: the second 'Cut off' replaces the first.
  expect(said).toHaveLength(3)
  // A lost connection gets a general text in place of the error's own message, which names the
  // channel.
  expect(JSON.stringify(said)).not.toContain('channel')
})
