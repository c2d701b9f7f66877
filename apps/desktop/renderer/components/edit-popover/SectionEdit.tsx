import { useTranslation } from 'react-i18next'
import { EditButton } from './EditButton'
import { getEditConfig, type EditContextKey } from './edit-configs'
import { EditPopover } from './EditPopover'

export interface SectionEditProps {
  context: EditContextKey
  /** Holds the file. */
  folder: string
}

/** Changes what a section shows: by an agent, or in the file itself. */
export function SectionEdit({ context, folder }: SectionEditProps) {
  const { t } = useTranslation()
  return <EditPopover {...getEditConfig(context, folder, t)} offersFile trigger={<EditButton />} />
}
