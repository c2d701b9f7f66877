const NUMBER = /^\d+$/

/** A schedule in words; one that no phrase tells whole stays as it is. */
export function describeCron(expression: string): string {
  const fields = expression.trim().split(/\s+/)
  if (fields.length !== 5) return 'Invalid schedule'
  const [minute, hour, day, month, weekday] = fields as [string, string, string, string, string]
  const isAny = (...parts: string[]) => parts.every((part) => part === '*')
  if (isAny(...fields)) return 'Every minute'
  if (isAny(hour, day, month, weekday)) {
    const step = /^\*\/(\d+)$/.exec(minute)?.[1]
    return step ? `Every ${step} minutes` : `Every hour at :${minute.padStart(2, '0')}`
  }
  if (!NUMBER.test(minute) || !NUMBER.test(hour) || month !== '*') return expression
  const time = `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`
  if (day !== '*') return weekday === '*' ? `Monthly on day ${day} at ${time}` : expression
  const days = { '*': 'Daily', '1-5': 'Weekdays', '0,6': 'Weekends' }[weekday]
  return days ? `${days} at ${time}` : `At ${time} (weekday: ${weekday})`
}
