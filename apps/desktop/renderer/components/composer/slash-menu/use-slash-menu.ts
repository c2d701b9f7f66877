/*
 * Joins the engine's offers, the sections built from them and the inline menu into one state for
 * the composer. Text changes pass through here first, so that the engine is asked only once a
 * slash calls for it.
 */
import { useMemo, type RefObject } from 'react'
import type { RichTextInputHandle } from '../rich-text/rich-text-input-handle'
import { findSlashTrigger, listCommandNames } from './slash-items'
import { useEngineCommands } from './use-engine-commands'
import { useInlineSlashCommand, type InlineSlashCommandState } from './use-inline-slash-command'
import { useSlashSections } from './use-slash-sections'

/** The composer's "/" menu, and the names of the commands that it shows as badges. */
export function useSlashMenu(
  fieldRef: RefObject<RichTextInputHandle | null>,
): InlineSlashCommandState & { commandNames: string[] } {
  const engine = useEngineCommands()
  const sections = useSlashSections(engine)
  // Taken from the sections before filtering, so badges don't come and go with what is typed.
  const commandNames = useMemo(() => listCommandNames(sections), [sections])
  const menu = useInlineSlashCommand(fieldRef, sections)
  return {
    ...menu,
    commandNames,
    handleInputChange: (text, cursor) => {
      // "/sta" asks the engine, "and/or" doesn't. Repeated calls are cheap, for answers are
      // shared.
      if (findSlashTrigger(text, cursor)) engine.request()
      menu.handleInputChange(text, cursor)
    },
  }
}
