/*
 * Builds a settings row whose action is an edit button that opens an `EditPopover`. The props for
 * the popover are taken out here, and the rest go to `SettingsRow` unchanged, so its layout stays
 * its own concern.
 */
import { Button } from '@lumet/ui/controls/Button'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { EditContext } from '@/components/edit-popover/edit-configs'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { SettingsRow } from '@/components/settings/SettingsRow'

export interface SettingsEditRowProps {
  /**
   * Used twice: as the row's label and as the popover's `displayLabel`.
   */
  label: string
  description?: string
  /** Before the button. */
  value?: ReactNode
  editContext: EditContext
  editExample?: string
  inCard?: boolean
  className?: string
}

/** A row whose value the user changes by telling the agent how. */
export function SettingsEditRow({ value, editContext, editExample, ...row }: SettingsEditRowProps) {
  const { t } = useTranslation()
  return (
    <SettingsRow
      {...row}
      action={
        <EditPopover
          context={editContext}
          displayLabel={row.label}
          example={editExample}
          trigger={
            <Button variant="ghost" size="sm">
              {t('common.edit')}
            </Button>
          }
        />
      }
    >
      {value}
    </SettingsRow>
  )
}
