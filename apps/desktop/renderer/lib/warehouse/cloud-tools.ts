import { errorText } from '@lumet/core/error-text'

/** What a tool of the warehouse's cloud answers; neither is there when it says nothing that can be read. */
export interface CloudAnswer<T> {
  data?: T
  error?: string
}

/** Never fails: what went wrong is part of the answer. */
export async function callCloudTool<T>(
  tool: string,
  args: Record<string, unknown>,
  unreadable = 'Failed to parse result',
): Promise<CloudAnswer<T>> {
  let text: string
  try {
    const answer = await window.desktopApi.callTavrelCloudTool(tool, args)
    if (!answer.success) return { error: answer.error ?? '' }
    text = String(answer.result)
  } catch (error) {
    return { error: errorText(error) }
  }
  const start = text.indexOf('{')
  if (start < 0) return {}
  try {
    return { data: JSON.parse(text.slice(start, text.lastIndexOf('}') + 1)) as T }
  } catch {
    return { error: unreadable }
  }
}
