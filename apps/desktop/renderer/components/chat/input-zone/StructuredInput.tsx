import { PermissionRequestCard } from './PermissionRequestCard'
import type { StructuredInputState, StructuredResponse } from './structured-input'

export interface StructuredInputProps {
  state: StructuredInputState
  onResponse: (response: StructuredResponse) => void
}

/** The card that answers a request, by its kind. */
export function StructuredInput({ state, onResponse }: StructuredInputProps) {
  switch (state.type) {
    case 'permission':
      return <PermissionRequestCard request={state.data} onResponse={onResponse} />
    default:
      return null
  }
}
