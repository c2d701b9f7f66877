import type { UserQuestion } from '@lumet/shared/dadud/permission-request'

/** What the user has done about one question so far. */
export interface QuestionEntry {
  /** The labels of the options, as they were picked. */
  selected: string[]
  /** As typed. */
  other: string
}

export const EMPTY_ENTRY: QuestionEntry = { selected: [], other: '' }

export function answerForQuestion(
  { multiSelect }: UserQuestion,
  { selected, other }: QuestionEntry = EMPTY_ENTRY,
): string | undefined {
  const typed = other.trim()
  const parts = [...selected, typed].filter(Boolean)
  return (multiSelect ? parts.join(', ') : typed || selected[0]) || undefined
}

/** One can pick several options, or choose between one option and a text. */
export function pickOption(
  { multiSelect }: UserQuestion,
  { selected, other }: QuestionEntry,
  label: string,
): QuestionEntry {
  const isPicked = selected.includes(label)
  if (!multiSelect) return { selected: isPicked ? [] : [label], other: '' }
  return { selected: isPicked ? selected.filter((each) => each !== label) : [...selected, label], other }
}

export function typeOther(
  { multiSelect }: UserQuestion,
  { selected }: QuestionEntry,
  other: string,
): QuestionEntry {
  return { selected: multiSelect || !other ? selected : [], other }
}

/** By the place of the question; none while a question is open. */
export function collectAnswers(
  questions: UserQuestion[],
  entries: QuestionEntry[],
): Record<string, string> | undefined {
  const answers = questions.flatMap((question, i) => answerForQuestion(question, entries[i]) ?? [])
  return answers.length < questions.length ? undefined : Object.fromEntries(answers.entries())
}
