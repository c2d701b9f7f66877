/*
 * Checks both ways of making a tool's parameters fit for models. The first test renames nested
 * parameters, then sends a call's arguments back through `restore` to get the original names. The
 * second folds alternative schemas into one plain object.
 */
import { expect, test } from 'vitest'
import { toModelParameters, toPlainParameters } from './model-parameters'
import { findInvalidProperties } from './tool-schema-check'

interface Parameter {
  required?: string[]
  items?: { properties: object }
}

test('a tool with Chinese parameters can be called, and gets them under their own names', () => {
  const text = { type: 'string' }
  const { schema, restore } = toModelParameters({
    type: 'object',
    properties: {
      客户: { type: 'object', properties: { 姓名: text, id: text }, required: ['姓名'] },
      明细: {
        type: 'array',
        items: { type: 'object', properties: { 数量: { ...text, description: 'pieces' } } },
      },
      limit: { type: 'integer' },
    },
    required: ['客户', 'limit'],
  })
  expect(findInvalidProperties(schema)).toEqual([])
  // The engine does the same with what the app offers it.
  expect(toModelParameters(schema).schema).toEqual(schema)
  // The made names are read from the schema by position, which keeps the order of the input, so
  // the test doesn't depend on how they are spelled.
  const [customer = '', items = '', limit] = Object.keys(schema.properties as object)
  expect([schema.required, limit]).toEqual([[customer, 'limit'], 'limit'])
  const { [customer]: first, [items]: second } = schema.properties as Record<string, Parameter>
  expect(first).toMatchObject({ description: '客户' })
  const [name = ''] = first!.required!
  const [[count = '', described] = []] = Object.entries(second!.items!.properties)
  expect(described).toMatchObject({ description: '数量: pieces' })
  // `restore` has to go down into objects and list items alike; `id` and `limit` were fit as they
  // stood and pass unchanged.
  expect(restore({ [customer]: { [name]: 'Li', id: '1' }, [items]: [{ [count]: '2' }], limit: 3 })).toEqual({
    客户: { 姓名: 'Li', id: '1' },
    明细: [{ 数量: '2' }],
    limit: 3,
  })
})

test('a tool that may be called in several ways becomes one that all models take', () => {
  const text = { type: 'string' }
  const ways = [
    { properties: { url: text }, required: ['url'] },
    { properties: { lines: { type: 'array' } } },
  ]
  // `url` is required in one way only, so it ends up optional and just the tool's own `name` stays
  // required. `lines` gets an empty `items`, as a list has to have one.
  expect(
    toPlainParameters({ type: 'object', properties: { name: text }, required: ['name'], anyOf: ways }),
  ).toEqual({
    type: 'object',
    properties: { url: text, lines: { type: 'array', items: {} }, name: text },
    required: ['name'],
  })
})
