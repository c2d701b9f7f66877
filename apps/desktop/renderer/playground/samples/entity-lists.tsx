/*
 * Shows two entity panels side by side, one with sources in a single group and one with skills in
 * two groups. Both turn plain records into rows through mapItem, and both read and set the same
 * shown id, so a click in one panel takes the highlight away from the other. Menu entries and row
 * buttons just write to the mock log.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { Switch } from '@lumet/ui/controls/Switch'
import { Globe, HardDrive, RefreshCw, Zap, type LucideIcon } from 'lucide-react'
import { useState } from 'react'
import { ActionRegistryProvider } from '@/actions/ActionRegistryProvider'
import { skillSelection, sourceSelection } from '@/atoms/entity-selection'
import { EntityListBadge } from '@/components/entity-list/EntityListBadge'
import { EntityPanel } from '@/components/entity-list/EntityPanel'
import { log } from '../mock-log'

/**
 * One record shape serves both lists. The sources fill in type, which becomes a badge; the skills
 * leave it out, and their mapItem does not read it.
 */
interface Entity {
  id: string
  name: string
  /**
   * Holds the component itself, not an element, so mapItem can choose the size and renames it to
   * Icon because JSX needs a capital letter.
   */
  icon: LucideIcon
  text: string
  type?: string
  /**
   * When set, it adds a second badge whose tooltip is the text of the record. Slack is the one
   * that has it.
   */
  problem?: string
}

/**
 * Ids must differ from those of the skills too, because both panels compare their rows with the
 * same selected id.
 */
const sources: Entity[] = [
  { id: 'github', name: 'GitHub', icon: Globe, type: 'MCP', text: 'Repositories, issues, and pull requests' },
  { id: 'linear', name: 'Linear', icon: Globe, type: 'API', text: 'Issue tracking and project management' },
  {
    id: 'slack',
    name: 'Slack',
    icon: Globe,
    type: 'MCP',
    problem: 'Auth Required',
    text: 'Channels, messages, and search',
  },
  { id: 'files', name: 'Project Files', icon: HardDrive, type: 'Local', text: '~/Documents/projects' },
]
/**
 * The order matters: the panel cuts this list by position, so the first two go under Workspace and
 * the rest, here Refactor, under Global.
 */
const skills: Entity[] = [
  {
    id: 'commit',
    name: 'Commit',
    icon: Zap,
    text: 'Create well-structured git commits with conventional messages',
  },
  {
    id: 'review-pr',
    name: 'Review PR',
    icon: Zap,
    text: 'Thorough code review with security and performance analysis',
  },
  { id: 'refactor', name: 'Refactor', icon: Zap, text: 'Safely restructure code while preserving behavior' },
]

/**
 * Defined outside the component, so both panels get the same function on every render.
 */
const getId = ({ id }: Entity) => id

export default function EntityListsSample() {
  // Starts on a source, so Linear is highlighted at first and no skill is. Clicking Commit sets
  // 'commit', which matches no source.
  const [shown, setShown] = useState<string | null>('linear')
  return (
    <ActionRegistryProvider>
      <main className="flex flex-wrap gap-4 p-4">
        <section className="flex h-105 w-80 flex-col rounded-lg bg-navigator shadow-middle">
          <EntityPanel
            label="Sources"
            groups={[{ key: 'all', items: sources }]}
            getId={getId}
            selection={sourceSelection}
            selectedId={shown}
            onItemClick={({ id }) => setShown(id)}
            mapItem={({ name, icon: Icon, type, problem, text }) => ({
              icon: <Icon className="size-3 text-muted-foreground" />,
              title: name,
              badges: (
                <>
                  <EntityListBadge>{type}</EntityListBadge>
                  {problem && (
                    <EntityListBadge colorClass="bg-info/10 text-info-text" tooltip={text}>
                      {problem}
                    </EntityListBadge>
                  )}
                  <span className="text-xs whitespace-nowrap text-muted-foreground">{text}</span>
                </>
              ),
              menuContent: <Menu />,
            })}
          />
        </section>
        <section className="flex h-105 w-80 flex-col rounded-lg bg-navigator shadow-middle">
          <EntityPanel
            label="Skills"
            groups={[
              { key: 'workspace', label: 'Workspace', items: skills.slice(0, 2) },
              { key: 'global', label: 'Global', items: skills.slice(2) },
            ]}
            getId={getId}
            selection={skillSelection}
            selectedId={shown}
            onItemClick={({ id }) => setShown(id)}
            mapItem={({ name, icon: Icon, text }) => ({
              icon: <Icon className="size-3 text-muted-foreground" />,
              title: name,
              badges: <span className="text-xs whitespace-nowrap text-muted-foreground">{text}</span>,
              controls: (
                <>
                  <IconButton icon={RefreshCw} label="Reload" onClick={() => log('reload', name)} />
                  <Switch aria-label={name} defaultChecked />
                </>
              ),
              menuContent: <Menu />,
              hideMoreButton: true,
            })}
          />
        </section>
      </main>
    </ActionRegistryProvider>
  )
}

/**
 * A component of its own because it calls a hook, which could not be done in the mapItem callback.
 * It gets no entity, so the log shows the action without the row's name.
 */
function Menu() {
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
