/**
 * Builds outdated targets only; when `only` is given, `forTests` has no effect.
 */
export function buildChanged(options?: { forTests?: boolean; only?: string[] }): Promise<void>
