/** Each right once; nothing where none is named. */
export function joinScopes(...scopes: (string | undefined)[]): string | undefined {
  const names = scopes.flatMap((scope) => scope?.split(' ') ?? []).filter(Boolean)
  return [...new Set(names)].join(' ') || undefined
}
