/*
 * Sample rows for the gallery's lists, with the badges and the menu that go with them. Sources,
 * skills and chats share one shape, so the same helpers serve all three.
 */
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { Globe, HardDrive, MessageSquare, Zap, type LucideIcon } from 'lucide-react'
import { EntityListBadge } from '@/components/entity-list/EntityListBadge'
import { log } from '../mock-log'

export interface Entity {
  id: string
  name: string
  /**
   * The icon component itself, not an element, so whoever draws the row chooses its size and
   * class.
   */
  icon: LucideIcon
  text: string
  type?: string
  /**
   * What is wrong with the entity; without it no problem badge is drawn.
   */
  problem?: string
}

/**
 * Slack is the one source with a problem, so that state can be seen beside the ordinary ones.
 */
export const SOURCES: Entity[] = [
  { id: 'github', name: 'GitHub', icon: Globe, type: 'MCP', text: 'Repositories, issues, and pull requests' },
  { id: 'linear', name: 'Linear', icon: Globe, type: 'API', text: 'Issue tracking and project management' },
  { id: 'slack', name: 'Slack', icon: Globe, type: 'MCP', problem: 'Auth Required', text: 'Channels' },
  { id: 'files', name: 'Project Files', icon: HardDrive, type: 'Local', text: '~/Documents/projects' },
]
export const SKILLS: Entity[] = [
  { id: 'commit', name: 'Commit', icon: Zap, text: 'Create well-structured git commits' },
  { id: 'review-pr', name: 'Review PR', icon: Zap, text: 'Code review with security and performance' },
  { id: 'refactor', name: 'Refactor', icon: Zap, text: 'Restructure code while preserving behavior' },
]
/**
 * Here `text` holds an age instead of a description.
 */
export const CHATS: Entity[] = [
  { id: 'login', name: 'Fix authentication bug in login flow', icon: MessageSquare, text: '5m' },
  { id: 'search', name: 'Implement search across sessions', icon: MessageSquare, text: '30m' },
]

export const getId = ({ id }: Entity) => id

/**
 * Slack gives the badges `MCP` and `Auth Required`, then the text `Channels`, which is also the
 * tooltip of the second badge. A skill gives its text alone.
 */
export function EntityBadges({ type, problem, text }: Pick<Entity, 'type' | 'problem' | 'text'>) {
  return (
    <>
      {type && <EntityListBadge>{type}</EntityListBadge>}
      {problem && (
        <EntityListBadge colorClass="bg-info/10 text-info-text" tooltip={text}>
          {problem}
        </EntityListBadge>
      )}
      <span className="text-xs whitespace-nowrap text-muted-foreground">{text}</span>
    </>
  )
}

/**
 * Choosing an item only calls `log`; nothing is opened or deleted.
 */
export function EntityMenu() {
  const { MenuItem, Separator } = useMenuComponents()
  return (
    <>
      <MenuItem onClick={() => log('Open in New Window')}>Open in New Window</MenuItem>
      <Separator />
      <MenuItem variant="destructive" onClick={() => log('Delete')}>
        Delete
      </MenuItem>
    </>
  )
}
