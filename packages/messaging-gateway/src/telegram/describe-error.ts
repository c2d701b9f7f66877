import { hideSecrets } from '@lumet/shared/utils/hide-secrets'

const MAX_DEPTH = 3
const STACK_LINES = 4

/** An error with all that caused it, for the log. Requests carry the bot's token in their address. */
export function describeError(error: unknown, token: string, depth = 0): object {
  const hide = (text: string) => hideSecrets(text, [token])
  if (depth >= MAX_DEPTH) return { truncated: true }
  if (!(error instanceof Error)) return { value: hide(String(error)) }
  const { name, message, code, error: wrapped, cause, stack } = error as Error & Record<string, unknown>
  return {
    name,
    message: hide(message),
    ...(code !== undefined && { code }),
    ...(wrapped !== undefined && { error: describeError(wrapped, token, depth + 1) }),
    ...(cause !== undefined && { cause: describeError(cause, token, depth + 1) }),
    ...(stack && { stack: hide(stack.split('\n').slice(0, STACK_LINES).join('\n')) }),
  }
}
