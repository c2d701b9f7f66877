import type { AvailableCommandsOptions } from '@lumet/shared/protocol/session-commands'
import { useMemo, type RefObject } from 'react'
import type { RichTextInputHandle } from '../rich-text/rich-text-input-handle'
import { findSlashTrigger, listCommandNames } from './slash-items'
import { useEngineCommands, type EngineCommands } from './use-engine-commands'
import { useInlineSlashCommand, type InlineSlashCommandState } from './use-inline-slash-command'
import { useSlashSections } from './use-slash-sections'

export interface SlashMenuOptions {
  fieldRef: RefObject<RichTextInputHandle | null>
  /** What the engine has told the composer's owner. */
  known: EngineCommands
  sessionId: string | undefined
  session: AvailableCommandsOptions
  canChangeFolder: boolean
}

/** The composer's "/" menu, and the names of the commands that it shows as badges. */
export function useSlashMenu({
  fieldRef,
  known,
  sessionId,
  session,
  canChangeFolder,
}: SlashMenuOptions): InlineSlashCommandState & { commandNames: string[] } {
  const engine = useEngineCommands(known, sessionId, session)
  const sections = useSlashSections(engine, session.workspaceId, canChangeFolder)
  const commandNames = useMemo(() => listCommandNames(sections), [sections])
  const menu = useInlineSlashCommand(fieldRef, sections)
  return {
    ...menu,
    commandNames,
    handleInputChange: (text, cursor) => {
      if (findSlashTrigger(text, cursor)) engine.request()
      menu.handleInputChange(text, cursor)
    },
  }
}
