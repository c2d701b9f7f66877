/*
 * Sends commands for one session through the desktop API and tells in a toast how they ended. The
 * commands that need an answer go through `run`, which turns a rejected call into a failed
 * outcome, so their callers check one result and need no `catch`. Showing the folder hands its
 * promise to `orSayWhyNot` instead.
 */
import { errorText } from '@lumet/core/error-text'
import { i18n } from '@lumet/shared/i18n/setup'
import type { SessionCommand } from '@lumet/shared/protocol/session-commands'
import { toast } from 'sonner'
import { getFileManagerName } from '@/lib/file-manager-name'
import { openOutside } from '@/operations/open-url'
import { orSayWhyNot } from '@/operations/say-why-not'

/**
 * Which optional field is read depends on the command: `url` after sharing, `title` after a
 * refresh, `path` for copying.
 */
interface Outcome {
  success: boolean
  url?: string
  title?: string
  path?: string
  error?: string
}

// They run on after their menu has closed, and end in a notice.

async function run(sessionId: string, type: SessionCommand['type']): Promise<Outcome> {
  try {
    // The `await` has to stay: without it a rejection would get past this `catch` and reach the
    // caller.
    return await window.desktopApi.sessionCommand<Outcome>(sessionId, { type } as SessionCommand)
  } catch (error) {
    return { success: false, error: errorText(error) }
  }
}

/**
 * `title` is a translation key, not finished text.
 */
function sayWhyNot(title: string, { error }: Outcome): void {
  toast.error(i18n.t(title), { description: error ?? i18n.t('toast.unknownError') })
}

/**
 * `notice` is a translation key. If the clipboard refuses, the promise rejects and no notice
 * appears.
 */
export async function copyText(text: string, notice: string): Promise<void> {
  await navigator.clipboard.writeText(text)
  toast.success(i18n.t(notice))
}

export async function shareSession(sessionId: string): Promise<void> {
  const outcome = await run(sessionId, 'shareToViewer')
  const { success, url } = outcome
  // A success without a link is reported as a failure, since there would be nothing to copy or
  // open.
  if (!success || !url) return sayWhyNot('toast.failedToShare', outcome)
  // The clipboard is closed to a window that was left while the session was uploaded.
  const isCopied = await navigator.clipboard.writeText(url).then(
    () => true,
    () => false,
  )
  // The session is shared either way. A refused copy only changes the words, and the link stays in
  // reach through the notice.
  toast.success(i18n.t(isCopied ? 'toast.linkCopied' : 'sessionMenu.shared'), {
    description: url,
    action: { label: i18n.t('common.open'), onClick: () => openOutside(url) },
  })
}

export async function updateShare(sessionId: string): Promise<void> {
  const outcome = await run(sessionId, 'updateShare')
  if (outcome.success) toast.success(i18n.t('chat.shareUpdated'))
  else sayWhyNot('chat.failedToUpdateShare', outcome)
}

export async function stopSharing(sessionId: string): Promise<void> {
  const outcome = await run(sessionId, 'revokeShare')
  if (outcome.success) toast.success(i18n.t('chat.sharingStopped'))
  else sayWhyNot('chat.failedToStopSharing', outcome)
}

export async function refreshSessionTitle(sessionId: string): Promise<void> {
  const outcome = await run(sessionId, 'refreshTitle')
  if (outcome.success) toast.success(i18n.t('toast.titleRefreshed'), { description: outcome.title })
  else sayWhyNot('toast.failedToRefreshTitle', outcome)
}

export async function copySessionPath(sessionId: string): Promise<void> {
  const outcome = await run(sessionId, 'copyPath')
  // The path decides here, not `success`.
  if (outcome.path) await copyText(outcome.path, 'toast.pathCopied')
  else sayWhyNot('toast.failedToFindFolder', outcome)
}

export function showSessionFolder(sessionId: string): Promise<void> {
  const command = window.desktopApi.sessionCommand(sessionId, { type: 'showInFinder' })
  return orSayWhyNot(command, 'toast.failedToReveal', { fileManager: getFileManagerName() })
}
