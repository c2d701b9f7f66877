import { SESSION_TOOL_PREFIX } from '@lumet/shared/dadud/session-tools'

export const SUBMIT_PLAN_TOOL = `${SESSION_TOOL_PREFIX}SubmitPlan`

/** Needed in most conversations, so that looking for them first would only cost time. */
export const FIRST_TOOLS: ReadonlySet<string> = new Set([
  SUBMIT_PLAN_TOOL,
  ...[
    'kb_search',
    'list_domains',
    'get_domain_overview',
    'list_tables',
    'describe_table',
    'execute_select_sql',
    'query_to_csv',
  ].map((name) => `mcp__tavrel__${name}`),
])
