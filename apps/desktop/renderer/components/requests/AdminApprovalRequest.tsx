/*
 * Shows a command that needs administrator rights, with its reason, impact and folder, and sends
 * back the user's yes or no. Approving and refusing both go through `answer` from `useAnswer`,
 * whose `isSending` is passed on to the card. The one state kept here is the switch for
 * remembering, which affects an approval but not a refusal.
 */
import { showHidden } from '@lumet/core/show-hidden'
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import { Button } from '@lumet/ui/controls/Button'
import { Switch } from '@lumet/ui/controls/Switch'
import { Check, ShieldAlert } from 'lucide-react'
import { useState } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import type { AdminApprovalResponse } from '@/components/chat/input-zone/structured-input'
import { CommandBox } from './CommandBox'
import { RefuseButton, RequestCard } from './RequestCard'
import { useAnswer } from './use-answer'

/**
 * Applies when the request names no time of its own.
 */
const DEFAULT_REMEMBER_MINUTES = 10

export interface AdminApprovalRequestProps {
  request: PermissionRequest
  onResponse: (response: AdminApprovalResponse) => unknown
}

/** Asks whether a command may run with the rights of the machine's administrator. */
export function AdminApprovalRequest({ request, onResponse }: AdminApprovalRequestProps) {
  const { t } = useTranslation()
  const { isSending, answer } = useAnswer(onResponse)
  // Off at first, so an approval is remembered only if the user asks for it.
  const [isRemembered, setIsRemembered] = useState(false)
  const { appName, reason, impact, command, directory, requiresSystemPrompt } = request
  // The labels and the answer share this number, so the time sent is the time the user read. A
  // request with 30 shows 30 and sends 30.
  const minutes = request.rememberForMinutes ?? DEFAULT_REMEMBER_MINUTES
  // With the switch off, `rememberForMinutes` is missing from the answer altogether; spreading
  // `false` adds no key.
  const approve = () =>
    void answer({
      type: 'admin_approval',
      approved: true,
      ...(isRemembered && { rememberForMinutes: minutes }),
    })
  // The tool's name stands in for a missing app name, and the description for a missing reason.
  // The folder goes through `showHidden` before it is shown.
  return (
    <RequestCard
      icon={ShieldAlert}
      title={t('chat.adminApprovalRequired')}
      sessionId={request.sessionId}
      isSending={isSending}
      actions={
        <>
          <Button type="button" size="sm" onClick={approve}>
            <Check />
            {t('adminApproval.approve')}
          </Button>
          <RefuseButton onClick={() => void answer({ type: 'admin_approval', approved: false })}>
            {t('common.cancel')}
          </RefuseButton>
          <label className="ml-auto flex items-center gap-2 text-xs text-muted-foreground select-none">
            {t('adminApproval.rememberFor', { minutes })}
            <Switch
              checked={isRemembered}
              onCheckedChange={setIsRemembered}
              aria-label={t('adminApproval.rememberThisFor', { minutes })}
            />
          </label>
        </>
      }
    >
      <p className="mt-2 wrap-anywhere">
        <Trans
          i18nKey="adminApproval.installing"
          values={{ app: appName ?? request.toolName }}
          components={{ b: <strong /> }}
        />
        {requiresSystemPrompt && ` ${t('adminApproval.systemPrompt')}`}
      </p>
      <Reason label={t('adminApproval.why')}>{reason ?? request.description}</Reason>
      <Reason label={t('adminApproval.impact')}>{impact}</Reason>
      {directory && (
        <p className="mt-1 wrap-anywhere">{t('permission.inFolder', { folder: showHidden(directory) })}</p>
      )}
      <CommandBox>{command ?? ''}</CommandBox>
    </RequestCard>
  )
}

/**
 * Draws nothing, not even the label, when there is no text, so callers can pass optional fields of
 * the request unchecked.
 */
function Reason({ label, children }: { label: string; children?: string }) {
  return (
    children && (
      <p className="mt-1 wrap-anywhere text-muted-foreground">
        <span className="font-medium text-foreground">{label}</span> {children}
      </p>
    )
  )
}
