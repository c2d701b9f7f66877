import { nameApiPath } from '../../sources/rest/api-address'
import { matchPatterns } from '../../utils/match-patterns'
import type { MergedPermissionsConfig } from './merged-permissions'

export interface ApiCall {
  sourceSlug: string
  /** As the agent wrote it. */
  method: string
  path: string
}

/** What a call of a REST source's one tool is about; nothing for another tool, whose server may name it likewise. */
export function getApiCall(
  toolName: string,
  input: Record<string, unknown>,
  apiSourceSlugs: readonly string[],
): ApiCall | undefined {
  const sourceSlug = apiSourceSlugs.find((slug) =>
    [`mcp__${slug}__api_${slug}`, `api_${slug}`].includes(toolName),
  )
  if (!sourceSlug) return undefined
  const { method, path } = input
  return {
    sourceSlug,
    method: typeof method === 'string' && method ? method : 'GET',
    path: typeof path === 'string' ? path : '',
  }
}

// Any address does, as long as one can see whether a path leaves it.
const BASE = 'http://api/base'

/** Of the path that will be asked for, so that `/search/../admin` is no search. */
function resolvePath(path: string, method: string): string | undefined {
  const name = nameApiPath(BASE, path, method).replace(/\?.*/s, '')
  return name.startsWith('/') ? name : undefined
}

export function isApiCallAllowedWithConfig(
  { sourceSlug, method, path }: ApiCall,
  { allowedApiEndpoints }: MergedPermissionsConfig,
): boolean {
  const verb = method.toUpperCase()
  if (verb === 'GET') return true
  const resolved = path && resolvePath(path, verb)
  if (!resolved) return false
  const rules = allowedApiEndpoints.filter(
    (rule) => rule.method === verb && (rule.sourceSlug ?? sourceSlug) === sourceSlug,
  )
  // Some write the pattern as the address shows other letters.
  const spellings = [resolved, encodeURI(resolved).replaceAll('%25', '%')]
  const patterns = rules.map(({ pathPattern }) => pathPattern)
  return matchPatterns(patterns, spellings).includes(true)
}
