import { plainNumberText } from './label-entry'
import type { AutoLabelRule, LabelConfig, LabelValueType } from './label-types'

export interface AutoLabelRuleCheck {
  valid: boolean
  errors: string[]
  warnings: string[]
}

/** A repeated group that itself repeats something: the usual cause of endless backtracking. */
export const CATASTROPHIC_BACKTRACKING_PATTERNS = [/\([^)]*[+*][^)]*\)[+*]/, /\([^)]*[+*][^)]*\)\{/]

export function validateAutoLabelRule(pattern: string, flags?: string): AutoLabelRuleCheck {
  try {
    new RegExp(pattern, effectiveFlags(flags))
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'Unknown error'
    return { valid: false, errors: [`Invalid regex pattern: ${reason}`], warnings: [] }
  }
  const errors: string[] = []
  const warnings: string[] = []
  if (CATASTROPHIC_BACKTRACKING_PATTERNS.some((nested) => nested.test(pattern))) {
    errors.push(
      'Pattern contains nested quantifiers which can cause catastrophic backtracking (ReDoS). Simplify the pattern to avoid nested repetition like (a+)+.',
    )
  }
  if (!pattern.replace(/\(\?[:<!=]/g, '').includes('(')) {
    warnings.push(
      'Pattern has no capture groups. The entire match will be used as the label value. Add capture groups (parentheses) to extract specific parts.',
    )
  }
  return { valid: !errors.length, errors, warnings }
}

/** A rule that sets any flags ignores case only when it says so. */
export function effectiveFlags(flags?: string): string {
  if (!flags) return 'gi'
  return flags.includes('g') ? flags : `${flags}g`
}

/** In the order in which they are run. */
export function collectAutoLabelRules(labels: LabelConfig[]): { label: LabelConfig; rule: AutoLabelRule }[] {
  return labels.flatMap((label) => [
    ...(label.autoRules ?? []).map((rule) => ({ label, rule })),
    ...collectAutoLabelRules(label.children ?? []),
  ])
}

export function stripCodeBlocks(text: string): string {
  return text.replace(/```[\s\S]*?```/g, '').replace(/`[^`]+`/g, '')
}

export function normalizeValue(raw: string, valueType?: LabelValueType): string {
  return valueType === 'number' ? normalizeNumber(raw) : raw
}

const SCALES: Record<string, number> = { k: 3, m: 6, b: 9 }

/** Turns "$1,234.50" into "1234.5" and "2.5k" into "2500"; a text that is no number stays. */
export function normalizeNumber(raw: string): string {
  const text = raw.replace(/^[$€£¥]/, '').replaceAll(',', '')
  const [, digits, suffix] = /^(-?\d+(?:\.\d*)?)\s*([kmb])$/i.exec(text) ?? []
  if (digits && suffix) {
    // Read with an exponent, since a multiplication could leave 1004.9999999999999 of "1.005k".
    const scaled = Number(`${digits}e${SCALES[suffix.toLowerCase()]}`)
    if (Number.isFinite(scaled)) return Number.isInteger(scaled) ? plainNumberText(scaled) : scaled.toFixed(2)
  }
  const number = Number.parseFloat(text)
  return Number.isFinite(number) ? plainNumberText(number) : text
}
