/*
 * Gathers what the "/" menu needs from around the app, such as recent folders, the home folder and
 * the names of loaded skills, and builds the sections from it and the engine's commands and
 * skills. The result is memoized, so it stays the same object until one of these changes.
 */
import type { AvailableSlashCommand } from '@lumet/shared/dadud/backend-events'
import { useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { skillsAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { getRecentWorkingDirs } from '@/lib/composer/working-directory-history'
import { useHomeDir } from '../working-folder/use-home-dir'
import { createInlineSlashSections, type SlashSection } from './slash-items'

export function useSlashSections({
  commands,
  skills,
}: {
  commands: AvailableSlashCommand[]
  skills: string[]
}): SlashSection[] {
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  // Read when the workspace changes, not on each render: a folder used meanwhile isn't listed
  // until then or until the next mount.
  const folders = useMemo(() => (workspaceId ? getRecentWorkingDirs(workspaceId) : []), [workspaceId])
  const homeDir = useHomeDir()
  const loadedSkills = useAtomValue(skillsAtom)
  const { t } = useTranslation()
  return useMemo(() => {
    // The engine speaks English, and knows this one command of its own.
    const described = commands.map((command) =>
      command.name === 'compact' ? { ...command, description: t('commands.compact') } : command,
    )
    // The name becomes the description of the skill's row; a skill that isn't loaded gets a
    // general one instead.
    const names = new Map(loadedSkills.map(({ slug, metadata }) => [slug, metadata.name]))
    return createInlineSlashSections({
      availableCommands: described,
      availableSkills: skills,
      skillNames: names,
      recentFolders: folders,
      homeDir,
    })
  }, [commands, skills, loadedSkills, folders, homeDir, t])
}
