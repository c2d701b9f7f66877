/**
 * Judges a token by its length and its count of distinct characters: one under 16 characters or
 * made of a single repeated character is refused, two to seven distinct ones pass with a warning,
 * eight or more without.
 */
const MIN_TOKEN_LENGTH = 16

export type TokenCheck = { ok: true; warning?: string } | { ok: false; error: string }

export function validateTokenEntropy(token: string): TokenCheck {
  if (token.length < MIN_TOKEN_LENGTH) {
    return {
      ok: false,
      error: `Token too short (${token.length} chars, minimum ${MIN_TOKEN_LENGTH}). Use a cryptographically random value.`,
    }
  }
  const distinct = new Set(token).size
  if (distinct === 1) return { ok: false, error: 'Token has zero entropy (single repeated character).' }
  if (distinct >= 8) return { ok: true }
  return {
    ok: true,
    warning: `Token has low entropy (${distinct} unique characters). Consider using a stronger token.`,
  }
}
