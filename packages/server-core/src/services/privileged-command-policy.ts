const ALLOWED_BEGINNINGS = [
  /^brew\s+install\s+--cask\s/,
  /^brew\s+upgrade\s+--cask\s/,
  /^installer\s+-pkg\s+.+\s+-target\s+\//,
]
/** Any of these could run a second command behind the allowed one. */
const SHELL_SYNTAX = /[;&|<>`$()\r\n]/

export type PolicyVerdict = { allowed: true } | { allowed: false; reason: string }

/** Which commands may run with administrator rights at all, whoever approves them. */
export function validatePolicy(command: string): PolicyVerdict {
  const text = command.trim().toLowerCase()
  if (!ALLOWED_BEGINNINGS.some((beginning) => beginning.test(text))) {
    const reason =
      'Privileged execution policy only allows brew cask install/upgrade and installer -pkg -target / commands'
    return { allowed: false, reason }
  }
  if (SHELL_SYNTAX.test(text)) {
    const reason =
      'Privileged execution policy refuses shell operators, substitutions and line breaks in a command'
    return { allowed: false, reason }
  }
  return { allowed: true }
}
