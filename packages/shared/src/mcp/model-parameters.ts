import { isRecord } from '@lumet/core/is-record'
import { makeSafeName } from '../utils/safe-name'

type Restore = (value: unknown) => unknown

export interface ModelParameters {
  schema: Record<string, unknown>
  /** Gives a call's arguments their own names again. */
  restore: Restore
}

const keep: Restore = (value) => value

/** Model providers take names in ASCII only. One that was made here stays, for the engine makes them of the app's tools again. */
const toModelName = (name: string) =>
  /^[\w.-]{1,64}$/.test(name)
    ? name
    : makeSafeName(name, { forbidden: /[^\w.-]+/g, joint: '_', maxLength: 64 })

function withItems(schema: unknown): unknown {
  if (Array.isArray(schema)) return schema.map(withItems)
  if (!isRecord(schema)) return schema
  const parts = Object.fromEntries(Object.entries(schema).map(([name, part]) => [name, withItems(part)]))
  return [schema.type].flat().includes('array') && !('items' in schema) ? { ...parts, items: {} } : parts
}

/**
 * Model providers refuse the whole request for one tool that may be called in several ways, or takes a list of it does
 * not say what.
 */
export function toPlainParameters(inputSchema: Record<string, unknown>): Record<string, unknown> {
  const { anyOf, oneOf, allOf, not: _not, enum: _enum, ...schema } = inputSchema
  const ways = [anyOf, oneOf, allOf, schema].flat().filter(isRecord)
  const properties = Object.assign({}, ...ways.map((way) => way.properties)) as object
  return withItems({ ...schema, properties }) as Record<string, unknown>
}

function renameWithin(schema: unknown): { schema: unknown; restore: Restore } {
  return isRecord(schema) ? toModelParameters(schema) : { schema, restore: keep }
}

/** A tool's parameters under names that models take; the description tells the name that people know. */
export function toModelParameters(schema: Record<string, unknown>): ModelParameters {
  const properties = Object.entries(isRecord(schema.properties) ? schema.properties : {}).map(
    ([name, value]) => ({ name, modelName: toModelName(name), ...renameWithin(value) }),
  )
  const items = renameWithin(schema.items)
  const others = renameWithin(schema.additionalProperties)
  const byModelName = new Map(properties.map((property) => [property.modelName, property]))
  const describe = ({ name, modelName, schema: value }: (typeof properties)[number]) => {
    if (name === modelName || !isRecord(value)) return value
    const { description } = value
    return { ...value, description: typeof description === 'string' ? `${name}: ${description}` : name }
  }
  return {
    schema: {
      ...schema,
      ...(isRecord(schema.properties) && {
        properties: Object.fromEntries(
          properties.map((property) => [property.modelName, describe(property)]),
        ),
      }),
      ...(Array.isArray(schema.required) && {
        required: schema.required.map((name) => toModelName(String(name))),
      }),
      ...('items' in schema && { items: items.schema }),
      ...('additionalProperties' in schema && { additionalProperties: others.schema }),
    },
    restore(value) {
      if (Array.isArray(value)) return value.map(items.restore)
      if (!isRecord(value)) return value
      return Object.fromEntries(
        Object.entries(value).map(([name, part]) => {
          const property = byModelName.get(name)
          return property ? [property.name, property.restore(part)] : [name, others.restore(part)]
        }),
      )
    },
  }
}
