/*
 * Offers skills for an `@` typed before the caret. `useInlineTrigger` follows the field with the
 * help of `findSkillTrigger`; the hook here filters the skills and builds the text after a pick.
 */
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { RefObject } from 'react'
import type { CaretField, CaretPoint } from '@/components/composer/inline-menu/inline-menu-place'
import { useInlineTrigger, type InlineTrigger } from '@/components/composer/inline-menu/use-inline-trigger'

export interface InlineSkillMentionState {
  isOpen: boolean
  filter: string
  point: CaretPoint
  /** Those whose name fits the filter. */
  skills: LoadedSkill[]
  close: () => void
  handleInputChange: (text: string, cursor: number) => void
  /** The text once a skill is picked. */
  pick: (slug: string) => string
}

export function findSkillTrigger(text: string, cursor: number): InlineTrigger | undefined {
  const match = /(?<=^|\s)@([\w-]*)$/.exec(text.slice(0, cursor))
  return match ? { start: match.index, filter: match[1]! } : undefined
}

/** An "@" menu for plain text fields, which writes skills as `@slug`. */
export function useInlineSkillMention(
  fieldRef: RefObject<CaretField | null>,
  skills: LoadedSkill[],
): InlineSkillMentionState {
  const { trigger, point, close, handleInputChange, cutOut } = useInlineTrigger(fieldRef, findSkillTrigger)
  const filter = trigger?.filter.toLowerCase() ?? ''
  const fitting = skills.filter(({ slug, metadata }) =>
    [slug, metadata.name].some((name) => name.toLowerCase().includes(filter)),
  )
  // With no fitting skill the menu is closed though the trigger remains, so deleting a letter can
  // bring it back.
  return {
    isOpen: trigger !== undefined && fitting.length > 0,
    filter,
    point,
    skills: fitting,
    close,
    handleInputChange,
    pick: (slug) => {
      const { before, after, isFound } = cutOut()
      // The space after the slug ends the mention, as the trigger's pattern doesn't reach across
      // whitespace.
      return isFound ? `${before}@${slug} ${after}` : before
    },
  }
}
