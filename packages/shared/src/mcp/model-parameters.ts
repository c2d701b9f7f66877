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
