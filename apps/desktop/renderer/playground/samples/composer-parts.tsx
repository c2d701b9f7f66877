/*
 * Tries out two composer parts outside the composer: the slash command menu and the skill mention
 * in a plain text field. The menu's active commands and the field's text are separate states, so
 * neither part affects the other.
 */
import { useState } from 'react'
import { InlineSkillMention } from '@/components/composer/skill-menu/InlineSkillMention'
import { useInlineSkillMention } from '@/components/composer/skill-menu/use-inline-skill-mention'
import {
  DEFAULT_SLASH_COMMANDS,
  type SlashCommandId,
} from '@/components/composer/slash-menu/default-slash-commands'
import { SlashCommandMenu } from '@/components/composer/slash-menu/SlashCommandMenu'
import { useAutoGrow } from '@/components/composer/use-auto-grow'
import { mockSkills } from '../mock-records'
import { MockShell } from '../MockShell'

/** Parts for fields and menus other than the composer's own. */
export default function ComposerPartsSample() {
  const [active, setActive] = useState<SlashCommandId[]>(['ask'])
  // Adds the command if it is missing and removes it otherwise: from ["ask"], choosing ask gives
  // an empty list, and choosing it again brings it back.
  const toggle = (id: SlashCommandId) =>
    setActive((ids) => (ids.includes(id) ? ids.filter((each) => each !== id) : [...ids, id]))
  return (
    <MockShell sessions={[]}>
      <main className="mx-auto mt-60 grid max-w-[600px] grid-cols-2 items-start gap-6">
        <SlashCommandMenu
          commands={DEFAULT_SLASH_COMMANDS}
          activeCommands={active}
          onSelect={toggle}
          showFilter
        />
        <PlainField />
      </main>
    </MockShell>
  )
}

/**
 * The field, the height hook and the mention hook work on one textarea through the same ref, so
 * the ref must stay attached to it. Picking a skill asks the menu for the new text and stores that
 * as the field's value.
 */
function PlainField() {
  const [text, setText] = useState('')
  const { ref, adjustHeight } = useAutoGrow({ maxHeight: 200 })
  const menu = useInlineSkillMention(ref, mockSkills)
  return (
    <>
      <textarea
        ref={ref}
        value={text}
        aria-label="Plain text"
        placeholder="Type @ for a skill"
        className="w-full resize-none rounded-md border bg-input p-2 text-sm"
        onChange={({ currentTarget: { value, selectionStart } }) => {
          // The text is controlled by React, so without this the typed character would be undone.
          setText(value)
          adjustHeight()
          // The menu gets the value and caret straight from the element, because the text state
          // still holds the old value during this handler.
          menu.handleInputChange(value, selectionStart)
        }}
      />
      <InlineSkillMention menu={menu} onSelect={(slug) => setText(menu.pick(slug))} />
    </>
  )
}
