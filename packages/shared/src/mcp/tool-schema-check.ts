/*
 * Walks a JSON schema recursively and collects the property names that break the pattern, each
 * with its path from the root. The result is then tied to the tools' names and put into one
 * sentence for the user.
 */
import { isRecord } from '@lumet/core/is-record'

/** Model providers refuse tools with other names among their parameters. */
const TOOL_PROPERTY_NAME_PATTERN = /^[a-zA-Z0-9_.-]{1,64}$/

export interface InvalidToolProperty {
  toolName: string
  propertyPath: string
  propertyKey: string
}

/** The names at any depth of a tool's input schema that are refused. */
export function findInvalidProperties(schema: unknown, prefix = ''): { path: string; key: string }[] {
  // This ends the recursion: missing `items` and an `additionalProperties` of true or false land
  // here.
  if (!isRecord(schema)) return []
  // Paths grow on the way down: a key `a b` in the items of `list` is reported as `list[].a b`.
  const below = (name: string) => (prefix ? `${prefix}.${name}` : name)
  const properties = Object.entries(isRecord(schema.properties) ? schema.properties : {})
  return [
    ...properties.flatMap(([key, value]) => [
      ...(TOOL_PROPERTY_NAME_PATTERN.test(key) ? [] : [{ path: below(key), key }]),
      ...findInvalidProperties(value, below(key)),
    ]),
    ...findInvalidProperties(schema.items, `${prefix}[]`),
    ...findInvalidProperties(schema.additionalProperties, below('<additionalProperties>')),
  ]
}

export function findInvalidToolProperties(
  tools: readonly { name: string; inputSchema?: unknown }[],
): InvalidToolProperty[] {
  return tools.flatMap(({ name, inputSchema }) =>
    findInvalidProperties(inputSchema).map(({ path, key }) => ({
      toolName: name,
      propertyPath: path,
      propertyKey: key,
    })),
  )
}

export function describeInvalidToolProperties(invalid: readonly InvalidToolProperty[]): string {
  // A tool with three bad names counts three times in the first number, but once here.
  const tools = [...new Set(invalid.map(({ toolName }) => toolName))]
  return `Server has ${invalid.length} invalid property name(s) in ${tools.length} tool(s): ${tools.join(', ')}. Property names must match ${TOOL_PROPERTY_NAME_PATTERN.source}`
}
