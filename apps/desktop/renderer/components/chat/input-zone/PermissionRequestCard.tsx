/*
 * Shows a waiting permission request and turns a click on one of its three buttons into an answer.
 * The tool's name, the description and, where there is one, the command come straight from the
 * request. Each button calls `answer`, which builds the response of type 'permission' and hands it
 * to `onResponse`. The card keeps no state of its own, so whoever renders it decides when it goes
 * away.
 */
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import { Button } from '@lumet/ui/controls/Button'
import { Check, RefreshCw, ShieldAlert, X } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { PermissionResponse } from './structured-input'

export interface PermissionRequestCardProps {
  request: PermissionRequest
  onResponse: (response: PermissionResponse) => void
}

/** Asks whether a tool may run. */
export function PermissionRequestCard({ request, onResponse }: PermissionRequestCardProps) {
  const { t } = useTranslation()
  const { toolName, description, command } = request
  // Allow gives allowed true and alwaysAllow false, the second button gives both as true, and Deny
  // gives both as false. The default keeps alwaysAllow a boolean in the response where a caller
  // leaves it out.
  const answer = (allowed: boolean, alwaysAllow = false) =>
    onResponse({ type: 'permission', allowed, alwaysAllow })
  return (
    <section aria-label={t('chat.permissionRequired')} className="flex min-h-0 flex-col gap-3 p-4 text-sm">
      <h2 className="flex items-center gap-2 font-medium">
        <ShieldAlert className="size-4 text-info-text" />
        {t('chat.permissionRequired')}
      </h2>
      <div className="min-h-0 overflow-y-auto">
        <p className="font-medium">{toolName}</p>
        <p className="wrap-anywhere text-muted-foreground">{description}</p>
      </div>
      {command && (
        <pre className="max-h-24 shrink-0 overflow-y-auto rounded-md bg-muted px-3 py-2 font-mono text-xs wrap-anywhere whitespace-pre-wrap">
          {command}
        </pre>
      )}
      <div className="flex flex-wrap items-center gap-2">
        <Button type="button" size="sm" onClick={() => answer(true)}>
          <Check />
          {t('permission.allow')}
        </Button>
        <Button type="button" size="sm" variant="outline" onClick={() => answer(true, true)}>
          <RefreshCw />
          {t('permission.alwaysAllow')}
        </Button>
        <Button type="button" size="sm" variant="ghost" onClick={() => answer(false)}>
          <X />
          {t('permission.deny')}
        </Button>
        <p className="min-w-0 flex-1 text-right text-xs text-faint-foreground">
          {t('permission.alwaysAllowHint')}
        </p>
      </div>
    </section>
  )
}
