import { AdminApprovalRequest } from '@/components/requests/AdminApprovalRequest'
import { AskUserQuestionRequest } from '@/components/requests/AskUserQuestionRequest'
import { CredentialRequestCard } from '@/components/requests/CredentialRequestCard'
import { PermissionRequestCard } from '@/components/requests/PermissionRequestCard'
import type { StructuredInputState, StructuredResponse } from './structured-input'

export interface StructuredInputProps {
  state: StructuredInputState
  /** What it gives back is waited for: an answer that did not get through can be given again. */
  onResponse: (response: StructuredResponse) => unknown
}

/** The card that answers a request, by its kind. */
export function StructuredInput({ state, onResponse }: StructuredInputProps) {
  switch (state.type) {
    case 'permission':
      return <PermissionRequestCard request={state.data} onResponse={onResponse} />
    case 'admin_approval':
      return <AdminApprovalRequest request={state.data} onResponse={onResponse} />
    case 'ask_user_question':
      return <AskUserQuestionRequest request={state.data} onResponse={onResponse} />
    case 'credential':
      return <CredentialRequestCard request={state.data} onResponse={onResponse} />
    default:
      return null
  }
}
