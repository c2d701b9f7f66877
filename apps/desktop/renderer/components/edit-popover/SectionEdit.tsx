import { useTranslation } from 'react-i18next'
import { EditButton } from './EditButton'
import { getEditConfig, type EditContextKey } from './edit-configs'
import { EditPopover } from './EditPopover'

export interface SectionEditProps {
  context: EditContextKey
  /** Holds the file. */
  folder: string
  /** The section, where several show parts of one file. */
  of?: string
}

/** Changes what a section shows: by an agent, or in the file itself. */
export function SectionEdit({ context, folder, of }: SectionEditProps) {
  const { t } = useTranslation()
  const config = getEditConfig(context, folder, t)
  return <EditPopover {...config} offersFile trigger={<EditButton of={of ?? config.displayLabel} />} />
}
