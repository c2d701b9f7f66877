/*
 * Holds sample edits: a list of several changes and one change alone. Each entry carries the text
 * before and after as complete strings, with no line numbers or hunks. The code inside the strings
 * is only data and is neither run nor type-checked here.
 */
import type { FileChange } from '@lumet/ui/overlays/file-change'

/**
 * The text before in change-1, and the base of the text after. The replace below looks for the
 * fetchToken line with its four spaces and its line break, so edit both together: without a match,
 * replace returns the text as it was and the change would show no difference.
 */
const SIGN_IN = `  async signIn(provider: string) {
    const token = await this.fetchToken(provider)
    return this.store(token)
  }
`

/**
 * change-1 and change-4 name the same file, so the id tells entries apart and filePath doesn't. In
 * change-1 the backslash keeps ${provider} as plain text, and replace gives a dollar sign before a
 * brace no special meaning.
 */
export const sampleMultiDiffChanges: FileChange[] = [
  {
    id: 'change-1',
    filePath: '/src/auth/index.ts',
    toolType: 'Edit',
    original: SIGN_IN,
    modified: SIGN_IN.replace(
      '    const token = await this.fetchToken(provider)\n',
      `    const credentials = this.credentials.get(provider)
    if (!credentials) {
      throw new AuthError(\`No credentials for \${provider}\`)
    }

    // Whoever catches the code can do nothing with it.
    const { challenge, verifier } = await createChallenge()
    const token = await this.fetchToken(provider, {
      ...credentials,
      challenge,
      challengeMethod: 'S256',
    })

    this.verifiers.set(token.id, verifier)
`,
    ),
  },
  {
    id: 'change-2',
    filePath: '/src/auth/oauth.ts',
    toolType: 'Edit',
    original: `export interface OAuthOptions {
  clientId: string
  redirectUrl: string
  scopes: string[]
}
`,
    modified: `export interface OAuthOptions {
  clientId: string
  redirectUrl: string
  scopes: string[]
  /** The hash of the verifier. */
  challenge?: string
  /** How the hash was made. */
  challengeMethod?: 'S256'
}
`,
  },
  {
    id: 'change-3',
    filePath: '/src/middleware/rate-limiter.ts',
    toolType: 'Write',
    original: '',
    modified: `/** Counts attempts in a window that moves along with the time. */
export class RateLimiter {
  private readonly windowMs = 60000
  private readonly maxAttempts = 5
  private readonly attempts = new Map<string, number[]>()

  /** Whether one more attempt is allowed. */
  isAllowed(key: string, now = Date.now()): boolean {
    const recent = this.getRecent(key, now)
    if (recent.length >= this.maxAttempts) {
      return false
    }
    this.attempts.set(key, [...recent, now])
    return true
  }

  /** How long to wait, in milliseconds. */
  getRetryAfter(key: string, now = Date.now()): number {
    const [first] = this.getRecent(key, now)
    return first === undefined ? 0 : first + this.windowMs - now
  }

  reset(key: string): void {
    this.attempts.delete(key)
  }

  private getRecent(key: string, now: number): number[] {
    const all = this.attempts.get(key) ?? []
    return all.filter((time) => time > now - this.windowMs)
  }
}
`,
  },
  {
    id: 'change-4',
    filePath: '/src/auth/index.ts',
    toolType: 'Edit',
    original: `import { fetchToken } from './oauth'
import { TokenManager } from './tokens'
`,
    modified: `import { fetchToken } from './oauth'
import { TokenManager } from './tokens'
import { AuthError } from './errors'
import { createChallenge } from './pkce'
`,
  },
]

/**
 * One line of the signature changes and the button's opening tag grows from one line to five, so a
 * diff has both replaced and added lines to show.
 */
export const sampleSingleChange: FileChange = {
  id: 'single-1',
  filePath: '/src/components/Button.tsx',
  toolType: 'Edit',
  original: `export function Button({ children, ...props }: ButtonProps) {
  return (
    <button {...props}>
      {children}
    </button>
  )
}
`,
  modified: `export function Button({ children, variant = 'default', disabled, ...props }: ButtonProps) {
  return (
    <button
      className={styles[variant]}
      disabled={disabled}
      {...props}
    >
      {children}
    </button>
  )
}
`,
}
