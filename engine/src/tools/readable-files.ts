import type { OrvanPermissionRules } from '@lumet/shared/dadud/core/engine-settings-types'
import { findKeyFiles } from '@lumet/shared/config/key-files'
import { showsProcesses } from '@lumet/shared/dadud/policy/process-secrets'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { expandPath } from '@lumet/shared/utils/paths'
import { readRulesInForce } from '../settings/permission-rules'
import { findRule } from '../settings/rule-matching'

interface Search {
  /** Where it began. */
  path: string
  cwd: string
  /** Of the searching tool, for the rules. */
  names: string[]
}

function readRules(cwd: string): OrvanPermissionRules {
  try {
    return readRulesInForce(cwd)
  } catch {
    // The user was asked instead.
    return { allow: [], ask: [], deny: [] }
  }
}

/** Tells of a file that a search came upon whether it is left to the agent. */
export function findReadableFiles({ path, cwd, names }: Search): (path: string) => boolean {
  const rules = readRules(cwd)
  const judge = (file: string) =>
    findRule(rules, { names, target: expandPath(file, cwd), isCommand: false, cwd })
  const isAgreed = judge(path) === 'ask'
  // Who was asked about a secret place agreed to what lies there, and not by a search from further up.
  const start = expandPath(path, cwd)
  const keys = findKeyFiles()
  const mayShowKeys = keys.include(start)
  const mayShowProcesses = showsProcesses(followLinks(start))
  const isSecret = (file: string) =>
    (!mayShowProcesses && showsProcesses(file)) || (!mayShowKeys && keys.include(file))
  const known = new Map<string, boolean>()
  return (file) => {
    if (!known.has(file)) {
      const rule = judge(file)
      const isAllowed = rule === 'ask' ? isAgreed : rule !== 'deny'
      known.set(file, isAllowed && !isSecret(expandPath(file, cwd)))
    }
    return known.get(file)!
  }
}
