import type { Message } from '@lumet/shared/sessions/message-types'
import type { AnnotationCallbacks } from '@lumet/ui/chat/annotations/AnnotationLayer'
import type { AppShellContextType } from '@/contexts/app-shell-context'
import type { OverlayState } from './overlay-state'

export interface BranchOptions {
  newPanel?: boolean
}

/** A branch opens beside its chat, unless somebody wants it in the chat's place. */
export const resolveBranchNewPanelOption = (options?: BranchOptions): boolean => options?.newPanel ?? true

/** What one can do with the turns of a conversation. The functions stay the same: new ones would redraw every turn. */
export interface TurnActions extends AnnotationCallbacks {
  /** With the time when it was named: the agent may work in another folder since. */
  onOpenFile: (path: string, namedAt?: number) => void
  findWorkingFolder: (time: number) => string | undefined
  onOpenUrl: (url: string) => void
  onOpenOverlay: (overlay: OverlayState | undefined, saidAt: number) => void
  onAcceptPlan: (isCompactedFirst: boolean) => void
  /** Only where a session can be branched. */
  onBranch?: (messageId: string, options?: BranchOptions) => void
  /** Fails when the message stays as it was, also when it is no longer the original that the user has changed. */
  onEditUserMessage: (messageId: string, text: string, original: string) => Promise<void>
  onRetry: (failure: Message) => void
  onRespondToCredential?: AppShellContextType['onRespondToCredential']
}
