/** The drawing library drops a greater-than sign from a flowchart's texts: "amount > 100" would read "amount 100". */
export function keepGreaterSigns(code: string): string {
  if (!/^\s*(?:flowchart|graph)\b/m.test(code)) return code
  return code.replace(LABELS, (label) =>
    label.replace(/<\/?[a-z][^<>]*>|>/gi, (sign) => (sign === '>' ? '#gt;' : sign)),
  )
}

/** Texts in quotes or brackets, and signs that stand alone: no arrow has a space on both sides of it. */
const LABELS = /[[({]+"[^"\n]*"|"[^"\n]*"|\|[^|\n]*\||\[[^\]\n]*\]|\{[^}\n]*\}|\([^)\n]*\)| >=? /g
