type Headers = Record<string, string>

/** Later ones win. Names that differ in case only are one header; sent twice, its values would be joined. */
export function mergeHeaders(...layers: (Headers | undefined)[]): Headers {
  const merged = new Map<string, [name: string, value: string]>()
  for (const [name, value] of layers.flatMap((layer) => Object.entries(layer ?? {}))) {
    merged.set(name.toLowerCase(), [name, value])
  }
  return Object.fromEntries(merged.values())
}

export function hasHeader(headers: Headers | undefined, name: string): boolean {
  return Object.keys(headers ?? {}).some((key) => key.toLowerCase() === name.toLowerCase())
}
