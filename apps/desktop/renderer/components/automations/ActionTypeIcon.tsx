/*
 * Draws an action's small icon: a webhook sign for webhooks, a message bubble for anything else.
 */
import { MessageSquare, Webhook } from 'lucide-react'
import type { ShownAction } from '@/lib/automations/automation-item'

export function ActionTypeIcon({ type }: Pick<ShownAction, 'type'>) {
  const Icon = type === 'webhook' ? Webhook : MessageSquare
  return <Icon className="size-3.5 shrink-0 text-foreground/50" />
}
