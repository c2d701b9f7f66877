/*
 * Builds the history entries of webhook and prompt runs, with long texts cut and addresses
 * shortened before they are stored.
 */
import { cutText } from '@lumet/core/cut-text'
import type { AutomationHistoryEntry, WebhookResult } from '../../protocol/contracts/automations'
import type { WebhookAction } from '../automations-schema'

const HISTORY_FIELD_MAX_LENGTH = 2000

export const DEFAULT_WEBHOOK_METHOD = 'POST'

export function createWebhookHistoryEntry(
  matcherId: string,
  { method = DEFAULT_WEBHOOK_METHOD }: Pick<WebhookAction, 'method'>,
  result: Omit<WebhookResult, 'type'>,
): AutomationHistoryEntry {
  const { url, statusCode, success, durationMs = 0, attempts = 1, error, responseBody } = result
  return {
    id: matcherId,
    ts: Date.now(),
    ok: success,
    webhook: {
      method,
      url: redactUrl(url),
      statusCode,
      durationMs,
      ...(attempts > 1 && { attempts }),
      ...(error && { error: cut(error) }),
      ...(responseBody && { responseBody: cut(responseBody) }),
    },
  }
}

export function createPromptHistoryEntry(
  matcherId: string,
  run: { sessionId?: string; prompt?: string; error?: string; remark?: string },
): AutomationHistoryEntry {
  // A remark goes into the error field when error is undefined, but ok looks at run.error alone,
  // so a run with just a remark still counts as successful.
  const { sessionId, prompt, error = run.remark } = run
  return {
    id: matcherId,
    ts: Date.now(),
    ok: !run.error,
    ...(sessionId && { sessionId }),
    ...(prompt && { prompt: cut(prompt) }),
    ...(error && { error: cut(error) }),
  }
}

function cut(text: string): string {
  return cutText(text, HISTORY_FIELD_MAX_LENGTH)
}

const LONGEST_PATH = 20

/** Enough to recognise the address, without what may be secret in it. */
export function redactUrl(url: string): string {
  // A url that is still an unexpanded variable does not parse; its first 30 characters stand for
  // it.
  if (!URL.canParse(url)) return `${url.slice(0, 30)}...`
  const { protocol, host, pathname } = new URL(url)
  // The host keeps its port but carries no user or password; query and fragment are left off. A
  // path of 21 characters is cut to 15, one of 20 stays whole.
  return `${protocol}//${host}${pathname.length > LONGEST_PATH ? `${pathname.slice(0, 15)}...` : pathname}`
}
