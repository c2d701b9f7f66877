/*
 * Lists the skills in groups by where they come from, and gives each row a menu and, where
 * allowed, a switch. The skills, the workspace folder and the other workspaces are read from
 * atoms. Changes go out through useSkillChanges and useSkillDeletion, which reload the skills
 * afterwards, so the rows themselves hold no copy of what they changed. The question before a
 * deletion is rendered next to the list, and sending only fills an atom with what is to be sent.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Spinner } from '@lumet/ui/controls/Spinner'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
} from '@lumet/ui/controls/StyledDropdown'
import { Switch } from '@lumet/ui/controls/Switch'
import { nameWith } from '@lumet/ui/lib/name-with'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { useAtomValue, useSetAtom } from 'jotai'
import { Ellipsis, Zap } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { skillSelection } from '@/atoms/entity-selection'
import { areSkillsLoadingAtom, skillsAtom } from '@/atoms/page-cells'
import { resourcesToSendAtom, workspaceFolderAtom, workspacesAtom } from '@/atoms/window-state'
import { EmptyEntityList } from '@/components/entity-list/EmptyEntityList'
import { EntityListBadge } from '@/components/entity-list/EntityListBadge'
import { EntityListEmptyScreen } from '@/components/entity-list/EntityListEmptyScreen'
import { EntityPanel } from '@/components/entity-list/EntityPanel'
import { SkillAvatar } from '@/components/icons/SkillAvatar'
import { navigate, routes } from '@/navigation/navigate'
import { useNavigationState } from '@/navigation/navigation-context'
import { getSkillPlace, type SkillPlace } from './skill-places'
import { SkillMenu } from './SkillMenu'
import { useSkillChanges } from './use-skill-changes'
import { useSkillDeletion } from './use-skill-deletion'

/**
 * The order here is the order on the page. A place without an entry would make its skills vanish
 * from the list, and the type does not enforce that each place has one.
 */
const GROUPS: [SkillPlace, textKey: string][] = [
  ['project', 'skillsList.groupProject'],
  ['global', 'skillsList.groupGlobal'],
  ['builtin', 'skillsList.groupBuiltIn'],
  ['workspace', 'skillsList.groupWorkspace'],
  ['other', 'skillsList.groupOther'],
]

/** Of the engine's skills, the user can switch those that lie in a folder of the user's. */
const canSwitch = ({ source, providerLevel = '' }: LoadedSkill) =>
  source === 'provider' && ['user', 'project'].includes(providerLevel)

/** All skills that agents have here, by where they come from. */
export function SkillsListPanel() {
  const { t } = useTranslation()
  const state = useNavigationState()
  // Tells the workspace's own skills from others that the engine reports. With the root "C:\work",
  // a provider skill at "C:/work/skills/x" belongs to the workspace, since slashes are made alike
  // before comparing. Without a root, its provider level decides.
  const root = useAtomValue(workspaceFolderAtom)
  const skills = useAtomValue(skillsAtom)
  // The count includes the current workspace, so sending needs at least two.
  const hasOtherWorkspaces = useAtomValue(workspacesAtom).length > 1
  const send = useSetAtom(resourcesToSendAtom)
  const { setSkillEnabled } = useSkillChanges()
  const { askToDelete, question } = useSkillDeletion()
  // A skill has exactly one place, so it lands in one group and its slug appears under one
  // heading. Groups that stay empty are dropped when they are handed to the panel.
  const groups = GROUPS.map(([key, textKey]) => ({
    key,
    label: t(textKey),
    items: skills.filter((skill) => getSkillPlace(skill, root) === key),
  }))
  return (
    <>
      <EntityPanel
        label={t('sidebar.allSkills')}
        groups={groups.filter(({ items }) => items.length > 0)}
        getId={({ slug }) => slug}
        selection={skillSelection}
        selectedId={(state.navigator === 'skills' && state.details?.skillSlug) || skills[0]?.slug || null}
        onItemClick={({ slug }) => navigate(routes.view.skills(slug))}
        emptyState={<NoSkills />}
        mapItem={(skill) => {
          const { slug, metadata, source, providerLevel } = skill
          // Asks for the place and not for the source, because a skill in the workspace's folder
          // can also arrive with the source "provider".
          const isOfWorkspace = getSkillPlace(skill, root) === 'workspace'
          // Besides the workspace's skills, only the engine's skills at user level can be deleted
          // here; bundled ones and those of a project get no delete action.
          const canDelete = isOfWorkspace || (source === 'provider' && providerLevel === 'user')
          // Built once and used twice: as the row's menu content and, for skills with a switch, in
          // the dropdown beside it.
          const menu = (
            <SkillMenu
              skill={skill}
              onSend={
                isOfWorkspace && hasOtherWorkspaces
                  ? () => send({ kind: 'skill', ids: [slug], label: metadata.name })
                  : undefined
              }
              onDelete={canDelete ? () => askToDelete(skill) : undefined}
            />
          )
          // Spreading false adds nothing, so a row without a switch keeps the list's usual button.
          // A row with one hides that button and brings its own, to set it next to the switch.
          return {
            icon: <SkillAvatar skill={skill} size="sm" />,
            title: metadata.name,
            badges: (
              <>
                {source === 'project' && <EntityListBadge>{t('skillsList.groupProject')}</EntityListBadge>}
                <span className="truncate text-xs text-muted-foreground">{metadata.description}</span>
              </>
            ),
            menuContent: menu,
            ...(canSwitch(skill) && {
              hideMoreButton: true,
              controls: (
                <>
                  <DropdownMenu>
                    <DropdownMenuTrigger asChild>
                      <IconButton icon={Ellipsis} label={t('common.more')} of={metadata.name} />
                    </DropdownMenuTrigger>
                    <StyledDropdownMenuContent align="end">{menu}</StyledDropdownMenuContent>
                  </DropdownMenu>
                  <SkillSwitch skill={skill} onChange={(isOn) => setSkillEnabled(skill, isOn)} />
                </>
              ),
            }),
          }
        }}
      />
      {question}
    </>
  )
}

/**
 * The position comes from the skill and not from local state, so the switch moves only when the
 * reloaded list brings the new value, and stays put if the change failed. A skill that says
 * nothing about being enabled counts as on.
 */
function SkillSwitch({
  skill: { enabled = true, metadata },
  onChange,
}: {
  skill: LoadedSkill
  onChange: (isOn: boolean) => Promise<void>
}) {
  const { t } = useTranslation()
  // Belongs to this one switch, so the other rows can still be used during a change.
  const [isChanging, setChanging] = useState(false)
  return (
    <Switch
      aria-label={nameWith(t(enabled ? 'skillsList.disableSkill' : 'skillsList.enableSkill'), metadata.name)}
      checked={enabled}
      disabled={isChanging}
      onCheckedChange={(isOn) => {
        // Locks the switch before the call goes out, so that a second press cannot overtake the
        // first.
        setChanging(true)
        // The promise settles after the skills were reloaded, and finally also unlocks the switch
        // if it rejects.
        void onChange(isOn).finally(() => setChanging(false))
      }}
    />
  )
}

function NoSkills() {
  const { t } = useTranslation()
  // An empty list may just not have arrived yet; the invitation to add a skill waits until loading
  // is over.
  const isLoading = useAtomValue(areSkillsLoadingAtom)
  if (isLoading) return <EntityListEmptyScreen icon={<Spinner />} title={t('common.loading')} />
  return (
    <EmptyEntityList
      icon={<Zap />}
      title={t('skillsList.noSkillsConfigured')}
      description={t('skillsList.emptyDescription')}
      helpFeature="skills"
      addLabel={t('sidebarMenu.addSkill')}
      addContext="add-skill"
    />
  )
}
