import type { Session } from '@lumet/shared/sessions/session-projection'
import { useMemo } from 'react'
import { useSteady } from '@/hooks/use-steady'
import { getLatestContextUsageReport } from './context-usage'

/** How full the model's context window is. The texts come from the provider and are shown as they are. */
export interface ContextStatus {
  isCompacting?: boolean
  inputTokens?: number
  contextWindow?: number
  usagePercent?: number
  inputTokensDisplay?: string
  contextWindowDisplay?: string
}

/** The agent's own report is more exact than what was counted. */
export function useContextStatus({ messages, currentStatus, tokenUsage }: Session): ContextStatus {
  const report = useMemo(() => getLatestContextUsageReport(messages), [messages])
  return useSteady({
    isCompacting: currentStatus?.statusType === 'compacting',
    inputTokens: report?.inputTokens ?? tokenUsage?.inputTokens,
    contextWindow: report?.contextWindow ?? tokenUsage?.contextWindow,
    usagePercent: report?.usagePercent,
    inputTokensDisplay: report?.inputTokensDisplay,
    contextWindowDisplay: report?.contextWindowDisplay,
  })
}
