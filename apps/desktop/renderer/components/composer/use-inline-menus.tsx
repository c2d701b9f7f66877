/*
 * Joins the three menus that open at the caret into one. Typed text goes through handleInputChange
 * to the mention, slash and label hooks, and at most one of their menus is drawn. A pick takes the
 * way back: the hook's handleSelect gives the new text, finish closes the menus and hands that
 * text to the field, and what the pick means for the chat follows after that, as a changed
 * setting, an enabled source, an atom or a page event.
 */
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { useSetAtom } from 'jotai'
import type { ReactNode, RefObject } from 'react'
import { labelToFillInAtom } from '@/components/session-options/SessionLabels'
import { useChat } from '@/contexts/chat-context'
import { useSessionField } from '@/hooks/use-session-field'
import { dispatchPageEvent } from '@/lib/page-events'
import type { InlineMenuState } from './composer-keys'
import { InlineLabelMenu, type LabelPick } from './label-menu/InlineLabelMenu'
import { useInlineLabelMenu } from './label-menu/use-inline-label-menu'
import { InlineMentionMenu } from './mention-menu/InlineMentionMenu'
import type { MentionItem } from './mention-menu/mention-items'
import { useInlineMention } from './mention-menu/use-inline-mention'
import type { RichTextInputHandle } from './rich-text/rich-text-input-handle'
import { InlineSlashCommand } from './slash-menu/InlineSlashCommand'
import type { SlashItem } from './slash-menu/slash-items'
import { useSlashMenu } from './slash-menu/use-slash-menu'

export interface InlineMenus {
  open?: Pick<InlineMenuState, 'hasItems'>
  /** What the text field shows as commands. */
  commandNames: string[]
  handleInputChange: (text: string, cursor: number) => void
  close: () => void
  /** To be drawn beside the text field. */
  menu: ReactNode
}

interface InlineMenusOptions {
  fieldRef: RefObject<RichTextInputHandle | null>
  replaceText: (text: string, cursor?: number) => void
  /** A source that is picked works for the chat at once. */
  enableMentioned: (text: string) => void
}

/** The menus at the caret, and what picking from them does: "@" mentions, "/" commands and folders, "#" statuses and labels. */
export function useInlineMenus({ fieldRef, replaceText, enableMentioned }: InlineMenusOptions): InlineMenus {
  const { sessionId, changeSettings } = useChat()
  const appliedLabels = useSessionField(sessionId, 'labels')
  const fillInLabel = useSetAtom(labelToFillInAtom)
  const mentions = useInlineMention(fieldRef)
  const commands = useSlashMenu(fieldRef)
  const labels = useInlineLabelMenu(fieldRef)

  // The order breaks ties: if mentions and labels both have items, mentions are shown. If mentions
  // are open but empty while labels have items, labels are.
  const all = [mentions, commands, labels]
  const close = () => all.forEach((menu) => menu.close())
  // Closes before the text changes, so that no menu stays open over a text it was not opened for.
  // Labels give no cursor, and replaceText then gets undefined.
  const finish = (text: string, cursor?: number) => {
    close()
    replaceText(text, cursor)
  }

  const handleMentionSelect = (item: MentionItem) => {
    const { text, cursor } = mentions.handleSelect(item)
    finish(text, cursor)
    // Needs the text with the mention already in it, because enableMentioned finds the sources by
    // parsing the text.
    if (item.type === 'source') enableMentioned(text)
  }
  const pickCommand = (item: SlashItem) => {
    const { text, cursor } = commands.handleSelect(item)
    finish(text, cursor)
    if (item.type === 'folder') changeSettings({ workingDirectory: item.id })
  }
  const pickLabel = (pick: LabelPick) => {
    // handleSelect is not told what was picked: the text comes out the same way for a status, a
    // label or a new name, and pick.type alone decides what follows.
    finish(labels.handleSelect())
    if (pick.type === 'status') changeSettings({ sessionStatus: pick.status.id })
    if (pick.type === 'label') applyLabel(pick.label.config)
    if (pick.type === 'new') dispatchPageEvent('lumet:add-label', { name: pick.name, ...labels.point })
  }

  const applyLabel = ({ id, valueType }: LabelConfig) => {
    const applied = appliedLabels ?? []
    // The setting takes the whole list, so the labels that are already there have to be sent
    // along.
    changeSettings({ labels: [...applied, id] })
    if (valueType) {
      // The new id went to the end, so its index is the old length: with two labels applied, the
      // third has index 2. The number rises with each request, from 1, so that two requests for
      // the same session and index still differ.
      fillInLabel((last) => ({ sessionId, index: applied.length, number: (last?.number ?? 0) + 1 }))
    }
  }

  // A text can call for several. One at a time takes the keys, and rather one that has something to pick.
  const shown = all.find(({ hasItems }) => hasItems) ?? all.find(({ isOpen }) => isOpen)
  return {
    open: shown,
    commandNames: commands.commandNames,
    // Menus that are not drawn get the change too, as the one to show is chosen from the state of
    // all three.
    handleInputChange: (text, cursor) => all.forEach((menu) => menu.handleInputChange(text, cursor)),
    close,
    menu: (
      <>
        {shown === mentions && <InlineMentionMenu menu={mentions} onPick={handleMentionSelect} />}
        {shown === commands && <InlineSlashCommand menu={commands} onPick={pickCommand} />}
        {shown === labels && <InlineLabelMenu menu={labels} onPick={pickLabel} />}
      </>
    ),
  }
}
