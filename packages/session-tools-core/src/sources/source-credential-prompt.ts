import { join } from 'node:path'
import * as z from 'zod'
import { Refusal, sessionTool, successResponse } from '../session-tool'
import { requestSignIn, requireSource } from './sign-in-request'

const text = (description: string) => z.string().optional().describe(description)

export const sourceCredentialPrompt = sessionTool({
  name: 'source_credential_prompt',
  description: `Ask the user for credentials of a source in a secure input form. For sources without OAuth.

**Modes:**
- \`bearer\`: one token field (bearer token or API key)
- \`basic\`: user name and password
- \`header\`: an API key, with the name of its header shown
- \`query\`: an API key for a query parameter
- \`multi-header\`: several keys, each with the name of its header

Execution pauses for the user's input.`,
  inputSchema: z.object({
    sourceSlug: z.string().describe('The slug of the source to authenticate'),
    mode: z.enum(['bearer', 'basic', 'header', 'query', 'multi-header']).describe('Type of credential input'),
    labels: z
      .object({
        credential: text('Label of the token or key'),
        username: text('Label of the user name'),
        password: text('Label of the password'),
      })
      .optional()
      .describe('Custom field labels'),
    description: text('Description shown to user'),
    hint: text('Hint about where to find credentials'),
    headerNames: z
      .array(z.string())
      .optional()
      .describe('Header names for multi-header auth (e.g., ["DD-API-KEY", "DD-APPLICATION-KEY"])'),
    passwordRequired: z.boolean().optional().describe('For basic auth: whether password is required'),
  }),
  failure: 'Authentication could not be requested',
  async handler(context, { sourceSlug, ...form }) {
    const source = requireSource(context, sourceSlug)
    const { name, api, mcp, type } = source.config
    if (type === 'mcp' && mcp?.transport === 'stdio') {
      throw new Refusal(
        `'${name}' is a program on this computer, which gets nothing that is typed into the form. If it needs a key, ask the user to write it into "env" under "mcp" in ${join(source.folderPath, 'config.json')} without you, as the variable that the program reads.`,
      )
    }
    const headerNames = form.headerNames ?? api?.headerNames ?? mcp?.headerNames
    const mode = headerNames?.length ? 'multi-header' : form.mode
    if (form.passwordRequired !== undefined && mode !== 'basic') {
      throw new Refusal(
        `passwordRequired parameter only applies to basic auth mode. You specified mode="${form.mode}" with passwordRequired=${form.passwordRequired}.`,
      )
    }
    requestSignIn(context, source, {
      type: 'credential',
      ...form,
      mode,
      headerName: api?.headerName,
      headerNames,
    })
    return successResponse(`Authentication requested for '${name}'. Waiting for user input.`)
  },
})
