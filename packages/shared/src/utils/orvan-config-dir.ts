import { homedir } from 'node:os'
import { join } from 'node:path'
import { expandPath } from './paths'

/** The folder in which the agent engine keeps its settings, skills and pets. */
export function getOrvanConfigDir(): string {
  const configured = process.env.ORVAN_HOME
  return configured ? expandPath(configured) : join(homedir(), '.orvan')
}
