/*
 * Hands the agent's filters to the app and returns the page that comes back together with the
 * total, from which the agent can tell whether there is more to fetch.
 */
import * as z from 'zod'
import { sessionTool } from '../session-tool'
import { notAvailable, tellFacts } from './target-session'

export const listSessions = sessionTool({
  name: 'list_sessions',
  description: `List the workspace's sessions: the total count, and one page of them.

Prefer the filters to fetching everything. For details of one session, call get_session_info with its ID.`,
  inputSchema: z.object({
    status: z.string().optional().describe('Only sessions with this status ID'),
    label: z.string().optional().describe('Only sessions with this label'),
    search: z.string().optional().describe('Only sessions whose name contains this text'),
    sortBy: z.enum(['recent', 'name', 'status']).optional().describe('Sort order (default: recent)'),
    limit: z.number().optional().describe('Max sessions to return (default 20, max 100)'),
    offset: z.number().optional().describe('Number of results to skip, for paging (default 0)'),
  }),
  readOnly: true,
  failure: 'Failed to list sessions',
  // The options go on as they came. The default of 20 and the maximum of 100 are only words in the
  // schema here, and nothing in this handler applies them.
  async handler({ callbacks }, options) {
    if (!callbacks.listSessionsFn) return notAvailable('list_sessions')
    return tellFacts(await callbacks.listSessionsFn(options))
  },
})
