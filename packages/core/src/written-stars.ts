/**
 * Whether the single stars around a text are signs of their own, though Markdown takes them for emphasis: those that
 * multiply, as in 12*30*1.1 and (a+b)*(c+d)*(e+f), and those that stand for all, as in count(*) and t.*, u.*
 */
export function areStarsWritten(before = '', starred: string, after = ''): boolean {
  const [first = '', last = ''] = [starred[1], starred.at(-2)]
  const places = [before + first, last + after]
  return (
    places.some((beside) => /^[A-Za-z0-9]{2}$/.test(beside)) ||
    // A bracket may also stand beside emphasis, as in "*f*(x)".
    places.every((beside) => /^[A-Za-z0-9)\]%][A-Za-z0-9([]$/.test(beside)) ||
    /[),;]/.test(first) ||
    last === '('
  )
}
