/*
 * Shows the outcome of a server test: an alert with the error's text, or a success line with what
 * is known of the server. In any other state it renders nothing.
 */
import { CircleCheck, CircleX } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { ServerTest } from './use-server-test'

/** What came of the test of a server. */
export function ServerTestStatus({ test }: { test: ServerTest }) {
  const { t } = useTranslation()
  if (test.state === 'error') {
    return (
      <p role="alert" className="flex min-w-0 items-start gap-1.5 text-sm text-destructive-text">
        <CircleX className="mt-0.5 size-4 shrink-0" />
        <span className="min-w-0 wrap-anywhere">{test.error}</span>
      </p>
    )
  }
  if (test.state !== 'ok') return null
  const { version, workspaces } = test
  // Each part may be missing, and the falsy ones are filtered out before joining. Version "1.4.0"
  // on a server without workspaces gives three pieces: the connected text, "v1.4.0" and the note
  // that there are none yet.
  const parts = [version && `v${version}`, workspaces.length === 0 && t('workspace.noWorkspacesYet')]
  return (
    <p role="status" className="flex min-w-0 items-center gap-1.5 text-sm text-success-text">
      <CircleCheck className="size-4 shrink-0" />
      {[t('workspace.connected'), ...parts.filter(Boolean)].join(' — ')}
    </p>
  )
}
