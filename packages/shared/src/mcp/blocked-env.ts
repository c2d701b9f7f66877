/** Set by the user for webhooks, which see no other variables of the process. They hold secrets. */
export const WEBHOOK_VARIABLE_PREFIX = 'LUMET_WH_'

const SECRETS_OF_APP: readonly string[] = [
  // With it, a program could answer the agent's own requests for permission.
  'LUMET_SERVER_TOKEN',
  'VANTREL_API_KEY',
  'GOOGLE_OAUTH_CLIENT_SECRET',
  'SLACK_OAUTH_CLIENT_SECRET',
]

/** The app itself uses them: nothing that an agent, a source or a script starts needs any. */
export function isSecretOfApp(name: string): boolean {
  return SECRETS_OF_APP.includes(name) || name.startsWith(WEBHOOK_VARIABLE_PREFIX)
}

/** Secrets of the app's own surroundings, which no MCP server or script that it starts inherits. */
export const BLOCKED_ENV_VARS: readonly string[] = [
  'LLM_API_KEY',
  'ORVAN_API_KEY',
  'AWS_ACCESS_KEY_ID',
  'AWS_SECRET_ACCESS_KEY',
  'AWS_SESSION_TOKEN',
  'GITHUB_TOKEN',
  'GH_TOKEN',
  'GOOGLE_API_KEY',
  'STRIPE_SECRET_KEY',
  'NPM_TOKEN',
]

/** The app's own environment without its secrets, for a program that a source or a script starts. */
export function createSanitizedEnv(): Record<string, string> {
  const inherited = Object.entries(process.env).filter(
    (entry): entry is [string, string] =>
      entry[1] !== undefined && !BLOCKED_ENV_VARS.includes(entry[0]) && !isSecretOfApp(entry[0]),
  )
  return Object.fromEntries(inherited)
}
