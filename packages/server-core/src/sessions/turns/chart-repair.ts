import { extractChartCodeBlocks, validateChartCode } from '@lumet/core/chart-validator'
import { markHiddenPrompt } from '@lumet/shared/dadud/core/prompt-blocks'
import type { Message } from '@lumet/shared/sessions/message-types'
import { createHash } from 'node:crypto'
import { findLastAnswer } from '../last-answer'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

/** In a row, until a turn ends without a broken chart. */
const CHART_REPAIR_MAX_TURNS = 2
const MAX_QUOTED_CODE_CHARS = 2000
const FENCE = '```chart'

interface BrokenChart {
  index: number
  error: string
  code: string
}

/** The charts that the user sees as an error; the agent doesn't see that by itself. */
function findBrokenCharts(texts: readonly string[]): BrokenChart[] {
  return texts.flatMap(extractChartCodeBlocks).flatMap((code, position) => {
    const check = validateChartCode(code)
    return check.ok ? [] : [{ index: position + 1, error: check.error, code }]
  })
}

/** Each code is reported once in a session. Gives the new ones, with the undo for when nobody could be told. */
function markReported(managed: ManagedSession, charts: BrokenChart[]) {
  const reported = (managed.chartRepairReportedHashes ??= new Set())
  const added: string[] = []
  const fresh = charts.filter(({ code }) => {
    const hash = createHash('sha256').update(code).digest('hex')
    if (reported.has(hash)) return false
    reported.add(hash)
    added.push(hash)
    return true
  })
  return { fresh, forget: () => added.forEach((hash) => reported.delete(hash)) }
}

const MID_TURN_SUMMARY = (count: number) =>
  `你刚才输出的一条中间消息中有 ${count} 个 chart 代码块渲染失败（UI 已向用户显示错误占位）。` +
  '这只是渲染层面的补充提示，不改变用户在本轮的原始请求——请继续完成用户原本交代的任务，' +
  `并在过程中输出修正后的 ${FENCE} 代码块替换上面的坏图。`

const POST_TURN_SUMMARY = (count: number) =>
  `你上一条回复中有 ${count} 个 chart 代码块渲染失败（UI 已向用户显示错误占位）。` +
  `请输出修正后的 ${FENCE} 代码块替换上述坏图。`

const RULES =
  '要求：内容必须是严格合法 JSON——禁止 JS 表达式/方法调用（如 .reverse()）、注释、单引号、尾逗号、NaN/Infinity；' +
  '排序/反转请先计算好，直接写出字面量数组。'

function buildFeedback(charts: BrokenChart[], summary: (count: number) => string): string {
  const sections = charts.map(({ index, error, code }) => {
    const isLong = code.length > MAX_QUOTED_CODE_CHARS
    const quoted = isLong ? `${code.slice(0, MAX_QUOTED_CODE_CHARS)}\n...(truncated)` : code
    return `--- 图表 ${index} ---\n报错：${error}\n代码：\n${quoted}`
  })
  const parts = [summary(charts.length), sections.join('\n\n'), RULES]
  return `<chart_render_error>\n${parts.join('\n\n')}\n</chart_render_error>`
}

/** Tells the agent at its next tool call of the charts that broke in a text on the way, so that it can mend them. */
export function maybeEnqueueMidTurnChartRepair(
  context: SessionContext,
  managed: ManagedSession,
  text: string,
): void {
  const agent = managed.dadud
  if (!agent?.enqueueMidTurnMessage) return
  try {
    const { fresh, forget } = markReported(managed, findBrokenCharts([text]))
    if (fresh.length === 0) return
    const turns = managed.chartRepairTurns ?? 0
    if (turns >= CHART_REPAIR_MAX_TURNS) {
      context.log.info(`Mid-turn chart repair cap reached for session ${managed.id}; skipping`)
      return
    }
    // The check after the turn reports what the agent refuses now.
    const feedback = markHiddenPrompt(buildFeedback(fresh, MID_TURN_SUMMARY))
    if (!agent.enqueueMidTurnMessage(feedback)) return forget()
    managed.chartRepairTurns = turns + 1
    context.log.info(
      `Queued mid-turn chart repair feedback for session ${managed.id} (${fresh.length} broken chart(s))`,
    )
  } catch (error) {
    context.log.error(`Mid-turn chart repair check failed for ${managed.id}:`, error)
  }
}

/** After a turn: sends the agent a hidden message on the charts that broke in it. */
export function maybeSendChartRepairFeedback(
  context: SessionContext,
  managed: ManagedSession,
  turnStartMessageCount: number | undefined,
): void {
  try {
    const answers = findTurnAnswers(managed.messages, turnStartMessageCount)
    if (answers.length === 0) return
    const broken = findBrokenCharts(answers.map(({ content }) => content))
    if (broken.length === 0) {
      managed.chartRepairTurns = 0
      return
    }
    const { fresh } = markReported(managed, broken)
    if (fresh.length === 0) return
    const turns = managed.chartRepairTurns ?? 0
    if (turns >= CHART_REPAIR_MAX_TURNS) {
      context.log.info(`Chart repair turn cap reached for session ${managed.id}; skipping auto feedback`)
      return
    }
    managed.chartRepairTurns = turns + 1
    context.log.info(
      `Sending hidden chart repair feedback for session ${managed.id} ` +
        `(${fresh.length} broken chart(s) across ${answers.length} message(s))`,
    )
    const feedback = buildFeedback(fresh, POST_TURN_SUMMARY)
    context.operations
      .sendMessage(managed.id, feedback, { options: { hidden: true } })
      .catch((error: unknown) =>
        context.log.error(`Failed to send chart repair feedback for session ${managed.id}:`, error),
      )
  } catch (error) {
    context.log.error(`Chart repair check failed for ${managed.id}:`, error)
  }
}

function findTurnAnswers(messages: readonly Message[], startCount: number | undefined): Message[] {
  if (startCount !== undefined && startCount >= 0 && startCount <= messages.length) {
    return messages.slice(startCount).filter(({ role }) => role === 'assistant')
  }
  const last = findLastAnswer(messages)
  return last ? [last] : []
}
