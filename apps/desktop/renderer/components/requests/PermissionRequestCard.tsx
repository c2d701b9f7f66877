/*
 * Shows a permission request and sends back the user's choice. describePermission decides what
 * there is to say, and the card translates its keys and leaves out the parts that are undefined.
 * The texts that the agent supplies for the command, folder, detail and problem pass through
 * showHidden, in CommandBox or here, so that invisible characters can be noticed. Each button ends
 * in `respond`, which hands the choice to useAnswer.
 */
import { showHidden } from '@lumet/core/show-hidden'
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import { nameTool } from '@lumet/ui/chat/describe-activity'
import { Button } from '@lumet/ui/controls/Button'
import { CodesInOrder } from '@lumet/ui/lib/CodesInOrder'
import { Markdown } from '@lumet/ui/markdown/Markdown'
import { Check, RefreshCw, ShieldAlert } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { PermissionResponse } from '@/components/chat/input-zone/structured-input'
import { CommandBox } from './CommandBox'
import { describePermission } from './describe-permission'
import { ActionsHint, RefuseButton, RequestCard } from './RequestCard'
import { useAnswer } from './use-answer'

export interface PermissionRequestCardProps {
  request: PermissionRequest
  onResponse: (response: PermissionResponse) => unknown
}

/** Asks whether a tool may run. */
export function PermissionRequestCard({ request, onResponse }: PermissionRequestCardProps) {
  const { t } = useTranslation()
  const { isSending, answer } = useAnswer(onResponse)
  // `wants` and `alwaysHint` are translation keys, while the rest is text to show as it is.
  // Without `alwaysHint` both the button to always allow and the hint beside it are gone, so that
  // choice cannot be made for a tool that asks each time.
  const { wants, detail, directory, subject, plan, alwaysHint } = describePermission(request)
  // Allowing once is `respond(true)`, allowing always `respond(true, true)`, and refusing
  // `respond(false)`; a refusal thus never carries `alwaysAllow`.
  const respond = (allowed: boolean, alwaysAllow = false) =>
    void answer({ type: 'permission', allowed, alwaysAllow })
  return (
    <RequestCard
      icon={ShieldAlert}
      title={t('chat.permissionRequired')}
      aside={
        <>
          <span className="font-medium">{t('permission.tool')}</span>{' '}
          {showHidden(nameTool(request.toolName, request.sourceName))}
        </>
      }
      sessionId={request.sessionId}
      isSending={isSending}
      actions={
        <>
          <Button type="button" size="sm" onClick={() => respond(true)}>
            <Check />
            {t('permission.allow')}
          </Button>
          {alwaysHint && (
            <Button type="button" size="sm" variant="secondary" onClick={() => respond(true, true)}>
              <RefreshCw />
              {t('permission.alwaysAllow')}
            </Button>
          )}
          <RefuseButton onClick={() => respond(false)}>{t('permission.deny')}</RefuseButton>
          {alwaysHint && <ActionsHint>{t(alwaysHint)}</ActionsHint>}
        </>
      }
    >
      <p className="mt-2">{t(wants)}</p>
      {/* The agent's own words, which must not push the command out of sight. */}
      {detail && (
        <p className="mt-0.5 line-clamp-3 wrap-anywhere text-muted-foreground [unicode-bidi:plaintext]">
          <CodesInOrder>{showHidden(detail)}</CodesInOrder>
        </p>
      )}
      {directory && (
        <p className="mt-0.5 wrap-anywhere">{t('permission.inFolder', { folder: showHidden(directory) })}</p>
      )}
      {request.problem && <p className="mt-0.5 font-medium wrap-anywhere">{showHidden(request.problem)}</p>}
      {request.replacesFile && <p className="mt-0.5 font-medium">{t('permission.replacesFile')}</p>}
      {subject && <CommandBox isFile={request.type === 'file_write'}>{subject}</CommandBox>}
      {plan && <Markdown className="mt-2.5">{plan}</Markdown>}
    </RequestCard>
  )
}
