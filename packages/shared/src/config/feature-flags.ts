function readEnv(name: string): string | undefined {
  return typeof process === 'undefined' ? undefined : process.env[name]
}

function parseBooleanEnv(name: string): boolean | undefined {
  const value = readEnv(name)?.trim().toLowerCase()
  if (value === undefined) return undefined
  if (['1', 'true', 'yes', 'on'].includes(value)) return true
  return ['0', 'false', 'no', 'off'].includes(value) ? false : undefined
}

function isDevRuntime(): boolean {
  return (
    ['development', 'dev'].includes(readEnv('NODE_ENV')?.toLowerCase() ?? '') ||
    readEnv('LUMET_DEBUG') === '1'
  )
}

/** What the environment decides is read anew at every access. */
export const FEATURE_FLAGS = {
  sessionLabelsUi: false,
  /** Whether the agent has a tool with which it tells the developers what went wrong. */
  get developerFeedback(): boolean {
    return parseBooleanEnv('LUMET_FEATURE_DEVELOPER_FEEDBACK') ?? isDevRuntime()
  },
  /** Whether the agent must change the workspace's configuration through the command-line tool. */
  get rozavUvorarCli(): boolean {
    return parseBooleanEnv('LUMET_FEATURE_LUMET_AGENTS_CLI') ?? false
  },
  /** Whether the sidebar leads to the automations. */
  get automations(): boolean {
    return parseBooleanEnv('LUMET_FEATURE_AUTOMATIONS') ?? false
  },
  /** Whether the sidebar leads to the market of skills. */
  get skillMarketplace(): boolean {
    return parseBooleanEnv('LUMET_FEATURE_SKILL_MARKETPLACE') ?? false
  },
  get embeddedServer(): boolean {
    return parseBooleanEnv('LUMET_FEATURE_EMBEDDED_SERVER') ?? false
  },
}
