import type { AvailableSlashCommand } from '@lumet/shared/dadud/backend-events'
import { useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { getRecentWorkingDirs } from '@/lib/working-directory-history'
import { useHomeDir } from '../working-folder/use-home-dir'
import { createFolderSection, createOrvanSlashSections, type SlashSection } from './slash-items'

export function useSlashSections({
  commands,
  skills,
}: {
  commands: AvailableSlashCommand[]
  skills: string[]
}): SlashSection[] {
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const folders = useMemo(() => (workspaceId ? getRecentWorkingDirs(workspaceId) : []), [workspaceId])
  const homeDir = useHomeDir()
  return useMemo(
    () => [...createOrvanSlashSections(commands, skills), ...createFolderSection(folders, homeDir)],
    [commands, skills, folders, homeDir],
  )
}
