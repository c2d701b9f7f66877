import { createHash, randomBytes } from 'node:crypto'

export interface PkcePair {
  verifier: string
  challenge: string
}

/** Proves to the authorization server that whoever brings the code also began the sign-in. */
export function generatePKCE(): PkcePair {
  const verifier = randomBytes(32).toString('base64url')
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') }
}

export function generateState(): string {
  return randomBytes(16).toString('hex')
}
