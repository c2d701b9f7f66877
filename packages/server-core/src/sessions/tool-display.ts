/*
 * Resolves to undefined for every tool, whatever name, input or root it is given.
 */
import type { ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
export async function resolveToolDisplayMeta(
  _toolName: string,
  _input: Record<string, unknown> | undefined,
  _root: string,
): Promise<ToolDisplayMeta | undefined> {
  return undefined
}
