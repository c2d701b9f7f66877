/*
 * Offers two ways to add a workspace, creating a new one or opening a folder, as a pair of
 * clickable cards under a step header. No choice is kept here: a click goes straight to the
 * matching callback, and the parent decides what is shown next.
 */
import { FolderOpen, FolderPlus, type LucideIcon } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { AddWorkspaceStepHeader } from './AddWorkspaceStepHeader'

interface ChoiceStepProps {
  onCreateNew: () => void
  onOpenFolder: () => void
}

export function AddWorkspaceStep_Choice({ onCreateNew, onOpenFolder }: ChoiceStepProps) {
  const { t } = useTranslation()
  return (
    <>
      <AddWorkspaceStepHeader
        title={t('workspace.addWorkspace')}
        description={t('workspace.addWorkspaceDesc')}
      />
      <div className="flex flex-col gap-2.5">
        <ChoiceCard
          icon={FolderPlus}
          title={t('workspace.createNew')}
          description={t('workspace.createNewDesc')}
          onClick={onCreateNew}
        />
        <ChoiceCard
          icon={FolderOpen}
          title={t('workspace.openFolder')}
          description={t('workspace.openFolderDesc')}
          onClick={onOpenFolder}
        />
      </div>
    </>
  )
}

interface ChoiceCardProps {
  icon: LucideIcon
  title: string
  description: string
  onClick: () => void
}

/**
 * The icon prop is renamed with a capital letter because JSX takes a lowercase tag for an HTML
 * element. The whole card is one button, so title and description are both part of its click
 * target and its accessible name.
 */
function ChoiceCard({ icon: Icon, title, description, onClick }: ChoiceCardProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="flex items-center gap-3.5 rounded-lg p-3.5 text-left shadow-minimal transition-colors hover:bg-muted active:bg-foreground/8"
    >
      <Icon className="size-5 shrink-0 text-muted-foreground" />
      <span className="min-w-0">
        <span className="block text-sm font-medium">{title}</span>
        <span className="block text-sm text-muted-foreground">{description}</span>
      </span>
    </button>
  )
}
