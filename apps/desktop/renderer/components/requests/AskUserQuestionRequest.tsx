/*
 * Leads the user through the agent's questions and sends the answers in one response. `entries`
 * runs parallel to `questions` by index, and `active` says which of them is on screen. Each change
 * goes to the state and to storage under the request's id, so a half-filled form comes back when
 * the card is mounted again. `goOn` is the way forward for both the button and the Enter key: it
 * moves to the next open question, or sends when none is left.
 */
import type { PermissionRequest, UserQuestion } from '@lumet/shared/dadud/permission-request'
import { Button } from '@lumet/ui/controls/Button'
import { Textarea } from '@lumet/ui/controls/Textarea'
import { cn } from '@lumet/ui/lib/cn'
import { CodesInOrder } from '@lumet/ui/lib/CodesInOrder'
import { Markdown } from '@lumet/ui/markdown/Markdown'
import { ArrowRight, Check, CircleQuestionMark } from 'lucide-react'
import { useId, useRef, useState, type KeyboardEvent, type Ref } from 'react'
import { useTranslation } from 'react-i18next'
import type { AskUserQuestionResponse } from '@/components/chat/input-zone/structured-input'
import { keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import { pickByArrows } from '@/lib/focus/pick-by-arrows'
import {
  answerForQuestion,
  collectAnswers,
  EMPTY_ENTRY,
  pickOption,
  typeOther,
  type QuestionEntry,
} from './question-answers'
import { ActionsHint, RefuseButton, RequestCard } from './RequestCard'
import { useAnswer } from './use-answer'

export interface AskUserQuestionRequestProps {
  request: PermissionRequest
  onResponse: (response: AskUserQuestionResponse) => unknown
}

/** Questions of the agent's, one at a time; all answers go together. */
export function AskUserQuestionRequest({ request, onResponse }: AskUserQuestionRequestProps) {
  const { t } = useTranslation()
  const { isSending, answer } = useAnswer(onResponse)
  const [active, setActive] = useState(0)
  // The box around the question on screen, which takes the focus when `goOn` changes it.
  const shown = useRef<HTMLDivElement>(null)
  const { questions = [], description, requestId } = request
  // Read from storage once, on mounting. With nothing kept the list is empty and so shorter than
  // `questions`, which is why a missing entry is replaced by `EMPTY_ENTRY` further down.
  const [entries, setEntries] = useState(() => readBegunForm<QuestionEntry[]>(requestId) ?? [])
  // Undefined when the request has no questions; the card then has its title and the cancel button
  // but nothing to submit.
  const question = questions[active]
  const answers = collectAnswers(questions, entries)
  const isOpen = (i: number) => !answerForQuestion(questions[i]!, entries[i])
  // The next one that has no answer yet, from the top again after the last.
  const next = questions
    .map((_, i) => (active + 1 + i) % questions.length)
    .find((i) => i !== active && isOpen(i))
  const title = !question
    ? description || t('question.needsInput')
    : // The engine may describe the request by its first question, which is shown below.
      !description || questions.some((each) => each.question === description)
      ? t('question.pleaseAnswer')
      : description
  // Fills the list up to the number of questions, so entries that were never touched are stored as
  // empty ones and not as holes. The state and the storage get the same list.
  const change = (entry: QuestionEntry) => {
    const changed = questions.map((_, i) => (i === active ? entry : (entries[i] ?? EMPTY_ENTRY)))
    setEntries(changed)
    keepBegunForm(requestId, changed)
  }
  const goOn = () => {
    // The button is disabled in this case, but Enter inside the question calls this directly.
    if (isOpen(active)) return
    // Reached when the question on screen is answered and no other is open, whatever order they
    // were answered in.
    if (next === undefined) return void answer({ type: 'ask_user_question', answers })
    setActive(next)
    // Its button can't be pressed before the next answer, and would lose the focus.
    shown.current?.focus()
  }
  // The next and submit buttons never show together, and both run `goOn`. The tabs above the
  // question set `active` directly, so the user may leave a question unanswered and come back to
  // it.
  return (
    <RequestCard
      icon={CircleQuestionMark}
      title={title}
      sessionId={request.sessionId}
      isSending={isSending}
      actions={
        <>
          {next !== undefined && (
            <Button type="button" size="sm" disabled={isOpen(active)} onClick={goOn}>
              <ArrowRight />
              {t('question.next')}
            </Button>
          )}
          {question && next === undefined && (
            <Button type="button" size="sm" disabled={!answers} onClick={goOn}>
              <Check />
              {t('question.submit')}
            </Button>
          )}
          <RefuseButton onClick={() => void answer({ type: 'ask_user_question', cancelled: true })}>
            {t('common.cancel')}
          </RefuseButton>
          {questions.length > 1 && (
            <ActionsHint>
              {active + 1} / {questions.length}
            </ActionsHint>
          )}
        </>
      }
    >
      {questions.length > 1 && (
        <div className="mt-3 flex flex-wrap gap-1">
          {questions.map((each, i) => (
            <Button
              key={i}
              type="button"
              size="sm"
              variant={i === active ? 'secondary' : 'ghost'}
              aria-current={i === active || undefined}
              onClick={() => setActive(i)}
            >
              {each.header}
              {answerForQuestion(each, entries[i]) && (
                <span className="text-success-text"> {t('question.done')}</span>
              )}
            </Button>
          ))}
        </div>
      )}
      {question && (
        <Question
          ref={shown}
          question={question}
          entry={entries[active] ?? EMPTY_ENTRY}
          onChange={change}
          onEnter={goOn}
        />
      )}
    </RequestCard>
  )
}

/**
 * The entry is held by the parent. A change hands back a whole new entry, not the part that
 * differs.
 */
interface QuestionProps {
  ref: Ref<HTMLDivElement>
  question: UserQuestion
  entry: QuestionEntry
  onChange: (entry: QuestionEntry) => void
  /** On the chosen one of several options, which Enter would take back. */
  onEnter: () => void
}

function Question({ ref, question, entry, onChange, onEnter }: QuestionProps) {
  const { t } = useTranslation()
  const textId = useId()
  const press = (event: KeyboardEvent<HTMLElement>) => {
    // Arrow keys are dealt with first; what follows concerns Enter alone.
    pickByArrows(event)
    // Enter on an option not yet chosen, on a checkbox or in the text field keeps its usual
    // effect. The test reads the role and `aria-checked` that `Option` sets, so the two have to
    // change together.
    if (event.key !== 'Enter' || !(event.target as HTMLElement).matches('[role=radio][aria-checked=true]'))
      return
    // Stops the click that a button makes of Enter, also for repeats. If Enter is held on an
    // unchosen option, the first press picks it and the repeats land on the chosen one; they must
    // neither take it back nor go on to a question the user hasn't seen.
    event.preventDefault()
    if (!event.repeat) onEnter()
  }
  // A tabIndex of -1 lets `goOn` focus the box from code while Tab passes it by. The label points
  // at the question's text, so a screen reader can name the group by it.
  return (
    <div
      ref={ref}
      tabIndex={-1}
      role={question.multiSelect ? 'group' : 'radiogroup'}
      aria-labelledby={textId}
      onKeyDown={press}
      className="mt-3"
    >
      <div id={textId}>
        <Markdown isAnswer>{question.question}</Markdown>
      </div>
      {question.multiSelect && (
        <p className="mt-0.5 text-xs text-muted-foreground">{t('question.selectSeveral')}</p>
      )}
      <div className="mt-2 grid gap-1.5">
        {question.options.map(({ label, description }, index) => (
          <Option
            // A model may name two alike, and one would stay under the next question.
            key={`${index} ${label}`}
            label={label}
            description={description}
            isOneOfMany={!question.multiSelect}
            isPicked={entry.selected.includes(label)}
            onPick={() => onChange(pickOption(question, entry, label))}
          />
        ))}
      </div>
      <label className="mt-3 block">
        <span className="text-xs font-medium text-muted-foreground">{t('question.other')}</span>
        <Textarea
          value={entry.other}
          placeholder={t('question.typeSomething')}
          onChange={(event) => onChange(typeOther(question, entry, event.target.value))}
          className="mt-1 block max-h-40"
        />
      </label>
    </div>
  )
}

interface OptionProps {
  label: string
  description: string
  /** Picking another takes this one back. */
  isOneOfMany: boolean
  /**
   * Comes from the parent's entry; the option keeps no state of its own.
   */
  isPicked: boolean
  onPick: () => void
}

/**
 * A real button under the role of a radio or checkbox, so a click, Space and Enter all end in
 * `onPick`. The visible mark is drawn by hand to match: a dot in a circle for one of many, a tick
 * in a square for several.
 */
function Option({ label, description, isOneOfMany, isPicked, onPick }: OptionProps) {
  return (
    <button
      type="button"
      role={isOneOfMany ? 'radio' : 'checkbox'}
      aria-checked={isPicked}
      onClick={onPick}
      className={cn(
        'flex items-start gap-2.5 rounded-md border px-3 py-2 text-left transition-colors hover:bg-foreground/4',
        isPicked && 'border-accent/50 bg-accent/6 hover:bg-accent/9',
      )}
    >
      <span
        className={cn(
          'mt-0.5 grid size-4 shrink-0 place-items-center border border-border-strong',
          isOneOfMany ? 'rounded-full' : 'rounded-sm',
          isPicked && 'border-transparent bg-accent-solid text-white',
        )}
      >
        {isPicked &&
          (isOneOfMany ? (
            <span className="size-1.5 rounded-full bg-current" />
          ) : (
            <Check className="size-3" strokeWidth={3} />
          ))}
      </span>
      <span className="min-w-0 wrap-anywhere [unicode-bidi:plaintext]">
        <CodesInOrder>{label}</CodesInOrder>
        {description && (
          <span className="block text-xs text-muted-foreground [unicode-bidi:plaintext]">
            <CodesInOrder>{description}</CodesInOrder>
          </span>
        )}
      </span>
    </button>
  )
}
