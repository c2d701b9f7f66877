/*
 * Explains labels and shows two tables for the workspace: the labels themselves and the rules that
 * apply them. Both tables read the same `labelsAtom`, so the rules are taken from the labels and
 * not loaded separately. The page changes nothing itself; editing is left to a popover in the
 * header of each section, set up for the workspace's folder.
 */
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { labelsAtom } from '@/atoms/page-cells'
import { workspaceFolderAtom } from '@/atoms/window-state'
import { EditButton } from '@/components/edit-popover/EditButton'
import { getEditConfig, type EditContextKey } from '@/components/edit-popover/edit-configs'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { AutoRulesDataTable } from '@/components/info/AutoRulesDataTable'
import { LabelsDataTable } from '@/components/info/LabelsDataTable'
import { LearnMore } from '@/components/settings/LearnMore'
import { SettingsCard, SettingsCardContent } from '@/components/settings/SettingsCard'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsSection } from '@/components/settings/SettingsSection'

/** The workspace's labels, and by which messages sessions get them. */
export function LabelsSettingsPage() {
  const { t } = useTranslation()
  // The first table gives way to a hint when this list is empty, whereas the table of rules is
  // handed the empty list and has to deal with it.
  const labels = useAtomValue(labelsAtom)
  const folder = useAtomValue(workspaceFolderAtom)
  // Builds the edit action of a section; the key picks what the popover is about, `edit-labels` or
  // `edit-auto-rules`.
  const edit = (key: EditContextKey) => {
    // The config is made for a folder, so while none is known the section simply has no edit
    // button.
    if (!folder) return null
    const config = getEditConfig(key, folder, t)
    // The button takes its name from the same config as the popover, so the two cannot drift
    // apart.
    return <EditPopover {...config} trigger={<EditButton of={config.displayLabel} />} />
  }
  return (
    <SettingsPageFrame page="labels">
      <SettingsSection title={t('settings.labels.aboutLabels')}>
        <SettingsCard>
          <SettingsCardContent className="flex flex-col gap-3 text-sm">
            <p>{t('settings.labels.aboutText1')}</p>
            <p>{t('settings.labels.aboutText2')}</p>
            <p>{t('settings.labels.aboutText3')}</p>
            <LearnMore feature="labels" />
          </SettingsCardContent>
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title={t('settings.labels.labelHierarchy')}
        description={t('settings.labels.labelHierarchyDesc')}
        action={edit('edit-labels')}
      >
        <SettingsCard>
          {labels.length > 0 ? (
            <LabelsDataTable
              data={labels}
              searchable
              maxHeight={350}
              fullscreen
              fullscreenTitle={t('settings.labels.labelHierarchy')}
            />
          ) : (
            <SettingsCardContent className="py-8 text-center text-sm text-muted-foreground">
              <p>{t('settings.labels.noLabels')}</p>
              <p className="text-xs text-faint-foreground">{t('settings.labels.noLabelsDesc')}</p>
            </SettingsCardContent>
          )}
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title={t('settings.labels.autoApplyRules')}
        description={t('settings.labels.autoApplyRulesDesc')}
        action={edit('edit-auto-rules')}
      >
        <SettingsCard>
          <AutoRulesDataTable
            data={labels}
            searchable
            maxHeight={350}
            fullscreen
            fullscreenTitle={t('settings.labels.autoApplyRules')}
          />
        </SettingsCard>
      </SettingsSection>
    </SettingsPageFrame>
  )
}
