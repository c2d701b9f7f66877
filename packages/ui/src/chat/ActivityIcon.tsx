/*
 * Picks the mark at the head of an activity's row. The checks run from the most passing to the
 * most lasting: state first, then the kind of activity, then an icon that the tool brings along,
 * and last its name.
 */
import {
  Bot,
  CircleDashed,
  Database,
  FilePen,
  FilePlus,
  FileText,
  Folder,
  Globe,
  ListTodo,
  MessageSquare,
  Plug,
  Search,
  SquareTerminal,
  Wrench,
  type LucideIcon,
} from 'lucide-react'
import { Spinner } from '../controls/Spinner'
import { cn } from '../lib/cn'
import { getHarmlessEnd } from './describe-activity'
import { InlineIcon } from './InlineIcon'
import type { ActivityItem } from './turn-types'

/**
 * Looked up by the exact name, upper and lower case included.
 */
const ICONS: Record<string, LucideIcon> = {
  Read: FileText,
  Write: FilePlus,
  Edit: FilePen,
  Bash: SquareTerminal,
  Grep: Search,
  Glob: Search,
  LS: Folder,
  WebFetch: Globe,
  WebSearch: Globe,
  Task: Bot,
  task: Bot,
  Dadud: Bot,
  dadud: Bot,
  TodoWrite: ListTodo,
}

/** The tool's own icon, or a busy mark while it runs. */
export function ActivityIcon({ activity }: { activity: ActivityItem }) {
  const { type, status, toolName = '', toolDisplayMeta } = activity
  const look = cn(
    'size-3.5 shrink-0',
    status === 'error' && !getHarmlessEnd(activity) ? 'text-destructive-text' : 'text-faint-foreground',
  )
  if (status === 'running') return <Spinner className="size-3.5 text-muted-foreground" />
  if (status === 'pending') return <CircleDashed className={look} />
  if (type === 'intermediate') return <MessageSquare className={look} />
  if (toolDisplayMeta?.iconDataUrl) return <InlineIcon icon={toolDisplayMeta.iconDataUrl} />
  // The narrower prefix must be tested first, as it also begins with mcp__. So mcp__tavrel__x gets
  // the database, mcp__other__x the plug, and an unknown name without a prefix the wrench.
  const Icon =
    ICONS[toolName] ??
    (toolName.startsWith('mcp__tavrel__') ? Database : toolName.startsWith('mcp__') ? Plug : Wrench)
  return <Icon className={look} />
}
