import type { ShownFile } from '@lumet/shared/sessions/message-types'
import { createContext } from 'react'

/** How much of the text's form is shown: all of it, little, or hardly more than a terminal would. */
export type RenderMode = 'terminal' | 'minimal' | 'full'

export interface BrokenChart {
  error: string
  code: string
}

export interface MarkdownSettings {
  mode: RenderMode
  /** What an agent has said, and not a file, as a plan is. */
  isAnswer?: boolean
  onUrlClick?: (url: string) => void
  onFileClick?: (path: string) => void
  folder?: string
  workingFolder?: string
  /** By the names that the text gives them. */
  shownFiles?: ReadonlyMap<string, ShownFile>
  onChartError?: (chart: BrokenChart) => void
  /** Where each block is parsed alone: the names of all notes of the text, a line each, in their order. */
  notes?: string
}

export const MarkdownContext = createContext<MarkdownSettings>({ mode: 'minimal' })

/** True in a block whose last fence is still being written. */
export const UnfinishedFenceContext = createContext(false)

/** Whether what is drawn stands in a link. */
export const LinkContext = createContext(false)
