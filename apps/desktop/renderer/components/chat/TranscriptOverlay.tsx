/*
 * Maps what was opened from a conversation to a preview in the whole window. The kind of overlay
 * decides first; for a step of the agent, its tool and the data extracted from it then pick among
 * cards, code, terminal, JSON, document and generic views. The views share one frame of open
 * state, close handler and theme, and the card and document views also get the handlers that open
 * files and links.
 */
import { describeActivity, nameActivity } from '@lumet/ui/chat/describe-activity'
import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import { detectLanguage } from '@lumet/ui/lib/detect-language'
import { extractOverlayCards, extractOverlayData } from '@lumet/ui/overlays/activity-data'
import { ActivityCardsOverlay } from '@lumet/ui/overlays/ActivityCardsOverlay'
import { CodePreviewOverlay } from '@lumet/ui/overlays/CodePreviewOverlay'
import { DocumentFormattedMarkdownOverlay } from '@lumet/ui/overlays/DocumentFormattedMarkdownOverlay'
import { GenericOverlay } from '@lumet/ui/overlays/GenericOverlay'
import { JSONPreviewOverlay } from '@lumet/ui/overlays/JSONPreviewOverlay'
import { MultiDiffPreviewOverlay, type DiffViewerSettings } from '@lumet/ui/overlays/MultiDiffPreviewOverlay'
import { TerminalPreviewOverlay } from '@lumet/ui/overlays/TerminalPreviewOverlay'
import { atom, useAtom } from 'jotai'
import { Info } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useTheme } from '@/contexts/theme/theme-context'
import type { OverlayState } from './overlay-state'

/**
 * Lives outside the component, so diff settings chosen in one overlay are there in the next one.
 * Nothing here keeps them beyond the life of the page.
 */
const diffViewerSettingsAtom = atom<DiffViewerSettings>({})

export interface TranscriptOverlayProps {
  overlay: OverlayState
  /** In which the agent worked. */
  folder?: string
  /** In which the app's own tools wrote. */
  sessionFolder?: string
  onClose: () => void
  onOpenFile: (path: string) => void
  onOpenUrl: (url: string) => void
}

/** Shows a step of the agent, its changes to files, or an answer in the whole window. */
export default function TranscriptOverlay({
  overlay,
  folder,
  sessionFolder,
  onClose,
  ...openers
}: TranscriptOverlayProps) {
  const [settings, setSettings] = useAtom(diffViewerSettingsAtom)
  const theme = useTheme().isDark ? 'dark' : 'light'
  // isOpen never turns false here: an overlay goes away only when onClose makes its owner stop
  // rendering it.
  const frame = { isOpen: true, onClose, theme } as const
  switch (overlay.type) {
    case 'activity':
      return <ActivityOverlay activity={overlay.activity} folder={folder} frame={frame} openers={openers} />
    case 'multi-diff':
      return (
        <MultiDiffPreviewOverlay
          {...frame}
          changes={overlay.changes}
          consolidated={overlay.consolidated}
          focusedChangeId={overlay.focusedChangeId}
          diffViewerSettings={settings}
          onDiffViewerSettingsChange={setSettings}
        />
      )
    case 'markdown':
      // The source view has no file behind it, so it gets a fixed name and is marked as unsaved.
      // In the formatted view, folder is the session's, and the one the agent worked in goes in as
      // workingFolder.
      return overlay.forceCodeView ? (
        <CodePreviewOverlay
          {...frame}
          content={overlay.content}
          filePath="response.md"
          isUnsaved
          language="markdown"
        />
      ) : (
        <DocumentFormattedMarkdownOverlay
          {...frame}
          {...openers}
          isAnswer
          content={overlay.content}
          folder={sessionFolder}
          workingFolder={folder}
          shownFiles={overlay.shownFiles}
        />
      )
  }
}

interface ActivityOverlayProps {
  activity: ActivityItem
  folder?: string
  frame: { isOpen: boolean; onClose: () => void; theme: 'light' | 'dark' }
  openers: Pick<TranscriptOverlayProps, 'onOpenFile' | 'onOpenUrl'>
}

function ActivityOverlay({ activity, folder, frame, openers }: ActivityOverlayProps) {
  const { t } = useTranslation()
  // Also replaces an empty name, which ?? would let through.
  const title = nameActivity(activity) || 'Activity'
  // Must come before the switch below: these steps get cards, whatever type their extracted data
  // would have.
  if (isStackedActivityTool(activity)) {
    return (
      <ActivityCardsOverlay {...frame} {...openers} cards={extractOverlayCards(activity)} title={title} />
    )
  }
  const data = extractOverlayData(activity)
  // Shared by both document branches. It is spread before data there, so a field of the same name
  // in data wins.
  const asDocument = (label: string) =>
    ({ ...frame, ...openers, typeBadge: { icon: Info, label, variant: 'blue' } }) as const
  switch (data?.type) {
    // A step without extracted data lands here through the optional chaining.
    case undefined:
    case 'sql-table':
      return null
    case 'code':
      return <CodePreviewOverlay {...frame} {...data} />
    case 'terminal':
      return <TerminalPreviewOverlay {...frame} {...data} />
    case 'json':
      return <JSONPreviewOverlay {...frame} {...data} />
    // The label falls back to the tool's name where the description has no title. Folder and error
    // title stand behind the spread, so they replace what data may hold under those names, and
    // without a filePath both stay falsy.
    case 'document':
      return (
        <DocumentFormattedMarkdownOverlay
          {...asDocument(describeActivity(activity, 'informative').title ?? data.toolName)}
          {...data}
          // What a page of the web names is no file.
          folder={data.filePath && folder}
          errorTitle={data.filePath && t('preview.writeFailed')}
        />
      )
    case 'generic':
      // The content itself decides: what is detected as markdown is formatted, the rest goes to
      // the generic view.
      return detectLanguage(data.content) === 'markdown' ? (
        <DocumentFormattedMarkdownOverlay {...asDocument(title)} {...data} />
      ) : (
        <GenericOverlay {...frame} {...data} />
      )
  }
}

/** Tools whose input matters as much as their result, and results that hold a table. */
function isStackedActivityTool({ toolName = '', content = '' }: ActivityItem): boolean {
  // Upper and lower case count the same. bash must be the whole name, so Bash matches and
  // BashOutput doesn't; the other two are prefixes, so browser_click matches. For other tools the
  // content needs both the marker and an opening bracket or brace.
  return (
    /^(bash$|mcp__|browser_)/i.test(toolName) || (content.includes('<untrusted-data') && /[[{]/.test(content))
  )
}
