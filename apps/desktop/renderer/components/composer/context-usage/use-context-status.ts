import { getModelContextWindow } from '@lumet/shared/config/connections/model-registry'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useAtomValue } from 'jotai'
import { selectAtom } from 'jotai/utils'
import { useMemo } from 'react'
import { sessionAtomFamily } from '@/atoms/sessions'
import { useChatModel } from '@/hooks/use-chat-model'
import { holdSame } from '@/hooks/use-steady'
import { getLatestContextUsageReport } from './context-report'

/** How full the model's context window is. The texts come from the provider and are shown as they are. */
export interface ContextStatus {
  isCompacting: boolean
  usedTokens: number
  totalTokens?: number
  usagePercent?: number
  usedDisplay?: string
  totalDisplay?: string
}

/** The agent's own report is more exact than what was counted. */
function readContextStatus(session: Session | null): ContextStatus | undefined {
  const { messages = [], tokenUsage, currentStatus } = session ?? {}
  // While an answer streams it is no report yet, and long to read.
  const report = messages.at(-1)?.isStreaming ? undefined : getLatestContextUsageReport(messages)
  const usedTokens = report?.inputTokens ?? tokenUsage?.inputTokens
  if (!usedTokens) return undefined
  return {
    isCompacting: currentStatus?.statusType === 'compacting',
    usedTokens,
    totalTokens: report?.contextWindow ?? tokenUsage?.contextWindow,
    usagePercent: report?.usagePercent,
    usedDisplay: report?.inputTokensDisplay,
    totalDisplay: report?.contextWindowDisplay,
  }
}

/** Undefined until the agent has said anything about it. */
export function useContextStatus(sessionId: string): ContextStatus | undefined {
  const status = useAtomValue(
    useMemo(() => selectAtom(sessionAtomFamily(sessionId), readContextStatus, holdSame), [sessionId]),
  )
  const { connection, model } = useChatModel(sessionId)
  const ofConnection = connection?.models?.find(({ id }) => id === model)?.contextWindow
  const ofModel = typeof ofConnection === 'number' ? ofConnection : getModelContextWindow(model ?? '')
  return (
    status && {
      ...status,
      totalTokens: status.totalTokens || ofModel,
    }
  )
}
