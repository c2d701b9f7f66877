export const ORVAN_CODE_CONNECTION_SLUG = 'orvan-code'

interface Choosable {
  slug: string
  isDefault?: boolean
}

/** The session's connection, else the workspace's, else the app's default, else the first. */
export function resolveEffectiveConnectionSlug(
  sessionSlug: string | undefined,
  workspaceSlug: string | undefined,
  connections: readonly Choosable[],
): string | undefined {
  const named = [sessionSlug, workspaceSlug].find((slug) =>
    connections.some((connection) => connection.slug === slug),
  )
  return named ?? (connections.find((connection) => connection.isDefault) ?? connections[0])?.slug
}

/** The engine's own connection stands in for one that is gone. */
export function isSessionConnectionUnavailable(
  sessionSlug: string | undefined,
  connections: readonly Choosable[],
): boolean {
  return (
    !!sessionSlug &&
    !connections.some(({ slug }) => slug === ORVAN_CODE_CONNECTION_SLUG || slug === sessionSlug)
  )
}
