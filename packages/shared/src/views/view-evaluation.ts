import { extractLabelId } from '../labels/label-entry'
import type { Session } from '../sessions/session-projection'
import { compileViewExpression } from './view-expression'
import type { ViewConfig } from './view-types'

type ViewContextFields = Partial<
  Pick<
    Session,
    | 'name'
    | 'preview'
    | 'sessionStatus'
    | 'permissionMode'
    | 'lastMessageRole'
    | 'lastMessageAt'
    | 'createdAt'
    | 'messageCount'
    | 'isFlagged'
    | 'hasUnread'
    | 'isProcessing'
    | 'labels'
    | 'tokenUsage'
  >
> & { model?: string }

export type ViewEvaluationContext = ReturnType<typeof buildViewContext>

/** What the expressions of views may name. Each field has a value. */
export function buildViewContext(session: ViewContextFields) {
  return {
    name: session.name ?? '',
    preview: session.preview ?? '',
    sessionStatus: session.sessionStatus ?? '',
    permissionMode: session.permissionMode ?? '',
    model: session.model ?? '',
    lastMessageRole: session.lastMessageRole ?? '',
    lastMessageAt: session.lastMessageAt ?? 0,
    createdAt: session.createdAt ?? 0,
    messageCount: session.messageCount ?? 0,
    isFlagged: session.isFlagged ?? false,
    hasUnread: session.hasUnread ?? false,
    isProcessing: session.isProcessing ?? false,
    /** A plan is pending until anything is said after it. */
    hasPendingPlan: session.lastMessageRole === 'plan',
    /** Ids only: `"bug" in labels`. */
    labels: (session.labels ?? []).map(extractLabelId),
    tokenUsage: session.tokenUsage?.totalTokens ?? 0,
  }
}

export interface CompiledView {
  config: ViewConfig
  holds: (context: ViewEvaluationContext) => boolean
}

/** A view whose expression can't be compiled holds for no session. */
export function compileAllViews(configs: ViewConfig[]): CompiledView[] {
  return configs.map((config) => ({ config, holds: compileView(config) }))
}

function compileView({ name, expression }: ViewConfig): CompiledView['holds'] {
  try {
    const evaluate = compileViewExpression(expression)
    return (context) => holds(evaluate, context)
  } catch (error) {
    console.warn(`The expression of the view "${name}" can't be read:`, error)
    return () => false
  }
}

function holds(evaluate: ReturnType<typeof compileViewExpression>, context: ViewEvaluationContext): boolean {
  try {
    return evaluate(context) === true
  } catch {
    // Names an unknown field, or compares a text with a number.
    return false
  }
}

/** The views that a session belongs to, in their stored order. */
export function evaluateViews(context: ViewEvaluationContext, compiled: CompiledView[]): ViewConfig[] {
  return compiled.filter((view) => view.holds(context)).map((view) => view.config)
}
