/** Secrets of the app's own surroundings, which no started MCP server inherits. */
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
