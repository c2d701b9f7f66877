/*
 * Picks the skill to show and lays out its details: metadata, location, permission modes and
 * instructions. SkillsPage settles on a slug from the route or the list, and SkillInfoPage loads
 * that skill by workspace and slug. What may be edited or deleted follows from where the skill
 * lies, which also decides how its location row reads.
 */
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { useAtomValue } from 'jotai'
import { Check, Minus, X, type LucideIcon } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { skillSelection } from '@/atoms/entity-selection'
import { areSkillsLoadingAtom, skillsAtom } from '@/atoms/page-cells'
import { windowWorkspaceAtom, workspaceFolderAtom } from '@/atoms/window-state'
import { SectionEdit } from '@/components/edit-popover/SectionEdit'
import { revealPath } from '@/operations/reveal-path'
import { ResourceMultiSelectPanel } from '@/components/entity-list/ResourceMultiSelectPanel'
import { SkillAvatar } from '@/components/icons/SkillAvatar'
import { Info_Markdown } from '@/components/info/Info_Markdown'
import { Info_Page } from '@/components/info/Info_Page'
import { Info_Section } from '@/components/info/Info_Section'
import { Info_Table } from '@/components/info/Info_Table'
import { getSkillFile, getSkillLocation, getSkillPlace } from '@/components/skills/skill-places'
import { SkillMenu } from '@/components/skills/SkillMenu'
import { useSkillDeletion } from '@/components/skills/use-skill-deletion'
import { useSkillDetail } from '@/components/skills/use-skill-detail'
import { navigate, routes } from '@/navigation/navigate'
import type { SkillsNavigationState } from '@/navigation/navigation-types'

/**
 * Several selected skills come before the one that the route names. Otherwise the slug of the
 * route counts, then the first skill of the list, then the empty page.
 */
export function SkillsPage({ state: { details } }: { state: SkillsNavigationState }) {
  const { t } = useTranslation()
  const workspaceId = useAtomValue(windowWorkspaceAtom)?.id ?? ''
  const isMultiSelectActive = skillSelection.useIsMultiSelectActive()
  // The list may come after the page.
  const first = useAtomValue(skillsAtom)[0]?.slug
  const isLoading = useAtomValue(areSkillsLoadingAtom)
  // This return must stay below the hooks, since React needs the same hooks in the same order on
  // each render.
  if (isMultiSelectActive) return <ResourceMultiSelectPanel kind="skill" selection={skillSelection} />
  // A route without details shows the first skill, and follows the list if another one becomes
  // first.
  const slug = details?.skillSlug ?? first
  // While the list loads, the loading flag goes along with the empty text, so that the page can
  // tell "not yet" from "none".
  if (!slug) {
    return (
      <Info_Page loading={isLoading} empty={t('skillsList.noSkillsConfigured')}>
        {null}
      </Info_Page>
    )
  }
  return <SkillInfoPage workspaceId={workspaceId} skillSlug={slug} />
}

/**
 * Translation keys by place. The place 'other' has no entry here, so it has to be tested before
 * the lookup.
 */
const SOURCE_NAMES = {
  builtin: 'skillsList.groupBuiltIn',
  global: 'skillsList.groupGlobal',
  project: 'skillsList.groupProject',
  workspace: 'skillsList.groupWorkspace',
}

/**
 * Both parts are needed to find a skill: the slug is looked up within the workspace.
 */
export interface SkillInfoPageProps {
  workspaceId: string
  skillSlug: string
}

/** What a skill is for, where it lies, and what it tells the agent. */
export function SkillInfoPage({ workspaceId, skillSlug }: SkillInfoPageProps) {
  const { t } = useTranslation()
  const root = useAtomValue(workspaceFolderAtom)
  const { skill, error } = useSkillDetail(workspaceId, skillSlug)
  // The callback leads to the skills route without a slug, where SkillsPage picks a skill from the
  // list again.
  const { askToDelete, question } = useSkillDeletion(() => navigate(routes.view.skills()))
  // No skill and no error means that it is still loading. An error ends the loading state, and the
  // slug serves as title because the name isn't known yet.
  if (!skill) {
    return (
      <Info_Page loading={!error} error={error}>
        <Info_Page.Header title={skillSlug} />
      </Info_Page>
    )
  }

  const { metadata, content, path, source } = skill
  const place = getSkillPlace(skill, root)
  // A skill without a path has no folder to edit. One from a provider can be edited when it lies
  // in the workspace: source 'provider' with place 'global' gets no edit buttons, with place
  // 'workspace' it does.
  const canEdit = path && (source !== 'provider' || place === 'workspace')
  // Deletion is offered for skills of the workspace alone; elsewhere the menu gets no handler. The
  // lists are tested by length with a null branch, because a bare 0 before && would be printed on
  // the page.
  return (
    <Info_Page>
      <Info_Page.Header
        title={metadata.name}
        titleMenu={
          <SkillMenu skill={skill} onDelete={place === 'workspace' ? () => askToDelete(skill) : undefined} />
        }
      />
      <Info_Page.Content>
        <Info_Page.Hero
          avatar={<SkillAvatar skill={skill} fluid />}
          title={metadata.name}
          tagline={metadata.description}
        />
        <Info_Section
          title={t('skillInfo.metadata')}
          actions={canEdit && <SectionEdit context="skill-metadata" folder={path} />}
        >
          <Info_Table>
            <Info_Table.Row label={t('common.slug')} value={skill.slug} />
            <Info_Table.Row label={t('common.name')} value={metadata.name} />
            <Info_Table.Row label={t('common.description')} value={metadata.description} />
            <Info_Table.Row
              label={t('common.source')}
              value={place === 'other' ? 'Orvan Code' : t(SOURCE_NAMES[place])}
            />
            <LocationRow skill={skill} isBuiltIn={place === 'builtin'} />
            {metadata.requiredSources?.length ? (
              <Info_Table.Row
                label={t('skillInfo.requiredSources')}
                value={metadata.requiredSources.join(', ')}
              />
            ) : null}
          </Info_Table>
        </Info_Section>
        {metadata.alwaysAllow?.length ? <PermissionModes /> : null}
        <Info_Section
          title={t('editPopover.skillInstructions')}
          actions={canEdit && <SectionEdit context="skill-instructions" folder={path} />}
        >
          <Info_Markdown maxHeight={540} fullscreen>
            {content || t('skillInfo.noInstructions')}
          </Info_Markdown>
        </Info_Section>
      </Info_Page.Content>
      {question}
    </Info_Page>
  )
}

/**
 * The order of the cases matters: a built-in skill gets a fixed text even if it has a path, and
 * one without a path gets no row. The rest show their location, as a button where it can be
 * opened.
 */
function LocationRow({ skill, isBuiltIn }: { skill: LoadedSkill; isBuiltIn: boolean }) {
  const { t } = useTranslation()
  // With a remote server the files lie on another machine, so the location is plain text there and
  // not a button that reveals it on this one.
  const isRemote = Boolean(useAtomValue(windowWorkspaceAtom)?.remoteServer)
  const label = t('common.location')
  if (isBuiltIn) return <Info_Table.Row label={label} value={t('skillInfo.locationBuiltIn')} />
  if (!skill.path) return null
  const location = getSkillLocation(skill)
  if (isRemote) return <Info_Table.Row label={label} value={location} />
  return (
    <Info_Table.Row label={label}>
      <button
        type="button"
        className="rounded-sm text-left wrap-anywhere hover:underline"
        onClick={() => void revealPath(getSkillFile(skill))}
      >
        {location}
      </button>
    </Info_Table.Row>
  )
}

/**
 * The rows stand in this order. The name key also serves as the React key, so it has to differ
 * from row to row.
 */
const MODES: [icon: LucideIcon, nameKey: string, textKey: string][] = [
  [X, 'mode.safe', 'skillInfo.exploreDesc'],
  [Check, 'mode.ask', 'skillInfo.askToEditDesc'],
  [Minus, 'mode.allow-all', 'skillInfo.autoDesc'],
]

/** What becomes of the tools that a skill may always use. */
function PermissionModes() {
  // The page shows this section when the skill lists at least one tool under alwaysAllow; the rows
  // are the same for each such skill.
  const { t } = useTranslation()
  return (
    <Info_Section title={t('skillInfo.permissionModes')} description={t('skillInfo.permissionModesDesc')}>
      <Info_Table>
        {MODES.map(([Icon, nameKey, textKey]) => (
          <Info_Table.Row key={nameKey} label={t(nameKey)}>
            <span className="flex items-center gap-2">
              <Icon className="size-3.5 shrink-0 text-muted-foreground" /> {t(textKey)}
            </span>
          </Info_Table.Row>
        ))}
      </Info_Table>
    </Info_Section>
  )
}
