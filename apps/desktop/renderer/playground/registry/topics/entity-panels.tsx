/*
 * Registers a list of sources, a list of skills in groups, and the empty screen on its own. Each
 * list keeps the id of the row it shows in local state, hands it to `EntityPanel` and updates it
 * when the panel reports a press. What a row contains comes from `describeEntity`, while
 * multi-selection goes through the selection objects imported from the app.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Switch } from '@lumet/ui/controls/Switch'
import { Inbox, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { skillSelection, sourceSelection } from '@/atoms/entity-selection'
import { EntityListEmptyScreen } from '@/components/entity-list/EntityListEmptyScreen'
import { EntityPanel } from '@/components/entity-list/EntityPanel'
import { describeEntity } from '../../demos/entities/entity-rows'
import {
  sampleSkills,
  sampleSources,
  type MockSkill,
  type MockSource,
} from '../../demos/entities/sample-entities'
import { log } from '../../mock-log'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'
import { entry } from '../entry'

const getId = ({ id }: { id: string }) => id

function SourceList({ sources }: { sources: MockSource[] }) {
  // An id, not a position, so passing a different set of sources leaves it unchanged; if the id is
  // not among them, no row matches.
  const [shown, setShown] = useState<string | null>('linear')
  return (
    <EntityPanel
      label="Sources"
      groups={[{ key: 'all', items: sources }]}
      getId={getId}
      selection={sourceSelection}
      selectedId={shown}
      onItemClick={({ id }) => setShown(id)}
      mapItem={(source) => describeEntity(source)}
    />
  )
}

/**
 * Groups go by position alone: the first two skills are 'Workspace', the rest 'Global'. With two
 * skills the second slice is empty and the filter drops that group, label included. In `mapItem`,
 * `controls` and `hideMoreButton` follow the spread so that they win over what `describeEntity`
 * returns.
 */
function SkillList({ skills }: { skills: MockSkill[] }) {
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
      mapItem={(skill) => ({
        ...describeEntity(skill),
        controls: (
          <>
            <IconButton icon={RefreshCw} label="Reload" onClick={() => log('reload', skill.name)} />
            <Switch aria-label={skill.name} defaultChecked />
          </>
        ),
        hideMoreButton: true,
      })}
    />
  )
}

export const entityPanelComponents = [
  entry({
    id: 'source-list',
    name: 'EntityPanel (Sources)',
    category: 'Lists',
    description: 'A list with badges and menus',
    component: SourceList,
    layout: 'full',
    wrapper: PlaygroundAppShellProvider,
    variants: [{ name: 'One', props: { sources: sampleSources.slice(0, 1) } }],
    // `sources` has no control, so the list gets its data from here or from a variant.
    mockData: () => ({ sources: sampleSources }),
  }),
  entry({
    id: 'skill-list',
    name: 'EntityPanel (Skills)',
    category: 'Lists',
    description: 'A list in groups, with controls in its rows',
    component: SkillList,
    layout: 'full',
    wrapper: PlaygroundAppShellProvider,
    variants: [{ name: 'One group', props: { skills: sampleSkills.slice(0, 2) } }],
    mockData: () => ({ skills: sampleSkills }),
  }),
  entry({
    id: 'entity-list-empty-screen',
    name: 'EntityListEmptyScreen',
    category: 'Lists',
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
    // An element can't be typed into a text control, so the icon is supplied here.
    mockData: () => ({ icon: <Inbox /> }),
  }),
]
