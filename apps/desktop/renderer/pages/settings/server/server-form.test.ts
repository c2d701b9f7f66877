/*
 * Checks which fields validateServerForm finds fault with, by the keys of its result and not by
 * the messages.
 */
import { expect, test } from 'vitest'
import { validateServerForm } from './server-form'

/**
 * Valid as it stands, so whatever a row reports comes from the fields it overrides.
 */
const form = { enabled: true, port: '9100', tlsCertPath: '/cert', tlsKeyPath: '/key', token: '' }

test.each([
  [{}, []],
  [{ port: ' 1024 ' }, []],
  [{ port: '80' }, ['port']],
  [{ port: '65536' }, ['port']],
  [{ port: '' }, ['port']],
  [{ port: '9100abc' }, ['port']],
  [{ port: '1e4' }, ['port']],
  [{ tlsKeyPath: ' ' }, ['tlsKeyPath']],
  [{ enabled: false, tlsCertPath: '' }, ['tlsCertPath']],
  [{ tlsCertPath: '', tlsKeyPath: '' }, ['tlsCertPath', 'tlsKeyPath']],
  [{ enabled: false, tlsCertPath: '', tlsKeyPath: '' }, []],
])('with %j, what is wrong is %j', (fields, wrong) =>
  expect(Object.keys(validateServerForm({ ...form, ...fields }))).toEqual(wrong),
)
