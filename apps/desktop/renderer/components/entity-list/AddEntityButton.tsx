/*
 * Draws a plus button whose popover lets the user ask an agent for a new skill, source or
 * automation. The three exported buttons differ only in their label and context key; the component
 * they share turns that key and the workspace folder into the popover's settings.
 */
import { useAtomValue } from 'jotai'
import { Plus } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { workspaceFolderAtom } from '@/atoms/window-state'
import { getEditConfig, type EditContextKey } from '@/components/edit-popover/edit-configs'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { PanelHeaderCenterButton } from '@/components/ui/PanelHeaderCenterButton'

interface AddEntityButtonProps {
  label: string
  /** What the agent is told that makes it. */
  context: EditContextKey
}

/** Stands in the header over a list of things that an agent can make. */
function AddEntityButton({ label, context }: AddEntityButtonProps) {
  const { t } = useTranslation()
  const folder = useAtomValue(workspaceFolderAtom)
  // The settings are made from a folder, so without one there is no button. This return must stay
  // below the hooks, which have to run in the same order on every render.
  if (!folder) return null
  return (
    <EditPopover
      {...getEditConfig(context, folder, t)}
      isAddition
      align="start"
      trigger={<PanelHeaderCenterButton icon={<Plus />} title={label} />}
    />
  )
}

export function AddSkillButton() {
  return <AddEntityButton label={useTranslation().t('sidebarMenu.addSkill')} context="add-skill" />
}

export function AddSourceButton() {
  return <AddEntityButton label={useTranslation().t('sidebarMenu.addSource')} context="add-source" />
}

export function AddAutomationButton() {
  return (
    <AddEntityButton label={useTranslation().t('sidebarMenu.addAutomation')} context="automation-config" />
  )
}
