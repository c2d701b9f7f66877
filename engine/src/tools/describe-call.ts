import { BUILT_IN_TOOLS } from './built-in-tools'
import type { ToolArguments, ToolKind } from './tool'

/** How a call is shown, while it runs and when it is read back from the transcript. */
export function describeToolCall(
  name: string,
  args: ToolArguments,
): { title: string; kind: ToolKind; input: ToolArguments } {
  const tool = BUILT_IN_TOOLS.find((candidate) => candidate.name === name)
  if (!tool) return { title: name, kind: 'other', input: args }
  return { title: tool.title(args), kind: tool.kind, input: args }
}
