/** What stands in italics under a card. */
export const FEISHU_RUNNING_STATUS_LABEL = '运行中...'
export const FEISHU_STOPPED_STATUS_LABEL = '已停止生成'
export const FEISHU_STOP_FAILED_STATUS_LABEL = '停止失败，请重试'
/** Of cards from before; the whole answer is sent now. */
const TRUNCATED_STATUS_LABEL = '内容过长，已截断'
export const FEISHU_TERMINAL_STATUS_LABELS = {
  completed: '已完成',
  cancelled: '已取消',
  failed: '已失败，请重试',
}
export const FEISHU_STATUS_STRINGS = [
  '生成中...',
  FEISHU_RUNNING_STATUS_LABEL,
  ...Object.values(FEISHU_TERMINAL_STATUS_LABELS),
  FEISHU_STOPPED_STATUS_LABEL,
  FEISHU_STOP_FAILED_STATUS_LABEL,
  TRUNCATED_STATUS_LABEL,
]

/** Sets a label off from the text above it. */
export const statusBlock = (label: string) => `\n\n---\n*${label}*`
