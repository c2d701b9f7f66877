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
  /** What of the file is shown, for the agent, where the file holds several of a kind. */
  entry?: string
}

/** Changes what a section shows: by an agent, or in the file itself. */
export function SectionEdit({ context: key, folder, of, entry }: SectionEditProps) {
  const { t } = useTranslation()
  const { context, ...config } = getEditConfig(key, folder, t)
  return (
    <EditPopover
      {...config}
      context={{ ...context, label: entry ?? context.label }}
      offersFile
      trigger={<EditButton of={of ?? config.displayLabel} />}
    />
  )
}
