/*
 * Gives the agent a tool that tells whether a Mermaid text can be parsed, and why not. The parsing
 * happens in a worker program, which `findDiagramError` asks with limits on time and memory; the
 * tool turns the reason it gets, or its absence, into a JSON answer.
 */
import { DOC_REFS } from '@lumet/shared/config/shipped/shipped-guides'
import { askWorker } from '@lumet/shared/utils/ask-worker'
import * as z from 'zod'
import { sessionTool } from '../session-tool'
import type { DiagramError } from './diagram-worker'

/**
 * A diagram gets 15 seconds and 512 MB for its check.
 */
const LIMITS = { timeLimitMs: 15_000, memoryLimitMb: 512 }

/** The build puts it beside the program. */
const WORKER_PROGRAM = new URL('./diagram-worker.mjs', import.meta.url)

/** Gives the reason why a text is no diagram; nothing when it is one. */
export async function findDiagramError(code: string, program = WORKER_PROGRAM): Promise<string | undefined> {
  try {
    // For a right diagram the worker posts an empty object, so `error` is undefined here.
    return (await askWorker<DiagramError>(program, code, LIMITS)).error
  } catch (error) {
    // A failure of the worker itself becomes a reason as well, so callers get a text and need no
    // `catch` of their own.
    return (error as Error).message
  }
}

export const mermaidValidate = sessionTool({
  name: 'mermaid_validate',
  description: `Validate Mermaid diagram syntax before you output the diagram.

Use it for complex diagrams with many nodes, for diagram types that you don't know well, and after a diagram failed to render. It returns the specific error when the diagram is invalid.

**Reference:** ${DOC_REFS.mermaid}`,
  inputSchema: z.object({
    code: z.string().describe('The Mermaid diagram source'),
    render: z.boolean().optional().describe('Also attempt to render (catches layout errors)'),
  }),
  readOnly: true,
  failure: 'Diagram validation failed',
  async handler(_context, { code }) {
    const error = await findDiagramError(code)
    const answer =
      error === undefined
        ? { valid: true, message: 'Diagram syntax is valid' }
        : { valid: false, error, suggestion: `Check the syntax against ${DOC_REFS.mermaid}` }
    // A wrong diagram is marked as an error of the call, unlike a wrong file in `config_validate`.
    return { content: JSON.stringify(answer, null, 2), isError: error !== undefined }
  },
})
