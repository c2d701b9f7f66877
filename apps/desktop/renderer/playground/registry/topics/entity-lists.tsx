import { IconButton } from '@lumet/ui/controls/IconButton'
import { Switch } from '@lumet/ui/controls/Switch'
import { Inbox, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { skillSelection, sourceSelection } from '@/atoms/entity-selection'
import { EntityListEmptyScreen } from '@/components/entity-list/EntityListEmptyScreen'
import { EntityPanel } from '@/components/entity-list/EntityPanel'
import { log } from '../../mock-log'
import { MockShell } from '../../MockShell'
import { entry } from '../entry'
import { EntityBadges, EntityMenu, getId, SKILLS, SOURCES, type Entity } from '../sample-entities'

function SourceList({ sources }: { sources: Entity[] }) {
  const [shown, setShown] = useState<string | null>('linear')
  return (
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
        badges: <EntityBadges type={type} problem={problem} text={text} />,
        menuContent: <EntityMenu />,
      })}
    />
  )
}

function SkillList({ skills }: { skills: Entity[] }) {
  const [shown, setShown] = useState<string | null>('commit')
  return (
    <EntityPanel
      label="Skills"
      groups={[
        { key: 'workspace', label: 'Workspace', items: skills.slice(0, 2) },
        { key: 'global', label: 'Global', items: skills.slice(2) },
      ].filter(({ items }) => items.length > 0)}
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
        menuContent: <EntityMenu />,
        hideMoreButton: true,
      })}
    />
  )
}

export const entityListComponents = [
  entry({
    id: 'source-list',
    name: 'EntityPanel (Sources)',
    category: 'Entity Lists',
    description: 'A list with badges and menus',
    component: SourceList,
    layout: 'full',
    wrapper: MockShell,
    variants: [{ name: 'One', props: { sources: SOURCES.slice(0, 1) } }],
    mockData: () => ({ sources: SOURCES }),
  }),
  entry({
    id: 'skill-list',
    name: 'EntityPanel (Skills)',
    category: 'Entity Lists',
    description: 'A list in groups, with controls in its rows',
    component: SkillList,
    layout: 'full',
    wrapper: MockShell,
    variants: [{ name: 'One group', props: { skills: SKILLS.slice(0, 2) } }],
    mockData: () => ({ skills: SKILLS }),
  }),
  entry({
    id: 'entity-list-empty-screen',
    name: 'EntityListEmptyScreen',
    category: 'Entity Lists',
    description: 'Stands in place of a list that has nothing to show',
    component: EntityListEmptyScreen,
    props: [
      { name: 'title', control: { type: 'string' }, defaultValue: 'No sources yet' },
      {
        name: 'description',
        control: { type: 'string' },
        defaultValue: 'Sources give the agent access to services and files.',
      },
    ],
    mockData: () => ({ icon: <Inbox /> }),
  }),
]
