/*
 * Shows the selected data source for reading, editing or adding, and an empty page when none is
 * selected or it is gone. useDataSourceDetail holds the selection, the stored record, the form
 * values, the test result and the running action; the page turns the mode into what is drawn and
 * hands clicks back to it. Reading and editing share one form element, whose content and buttons
 * change with the mode. The schema browser joins it once a record is being viewed, and deletion
 * passes through a confirmation.
 */
import { Button } from '@lumet/ui/controls/Button'
import { ScrollArea } from '@lumet/ui/controls/ScrollArea'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Database, Plug } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { EmptyPage } from '@/components/ui/EmptyPage'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { SettingsCard, SettingsCardContent, SettingsCardFooter } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { HeaderMenu } from '@/components/ui/HeaderMenu'
import { ConnectionStatus } from '@/components/warehouse/ConnectionStatus'
import { DataSourceFacts, DataSourceForm } from '@/components/warehouse/DataSourceFields'
import { SchemaBrowser } from '@/components/warehouse/SchemaBrowser'
import { useDataSourceDetail } from '@/components/warehouse/use-data-source-detail'
import { useDataSources } from '@/hooks/use-data-sources'
import { clearName } from '@lumet/shared/warehouse/short-place'

/** The form takes its button along when it is left: the one that opens it again gets the focus. */
function useFocusAfterForm(isEditing: boolean) {
  // The button is mounted in view mode alone, so this is null while the form is open.
  const editButton = useRef<HTMLButtonElement>(null)
  // Stays true from the leaving of the form until the button can take the focus, which may be
  // several renders later.
  const wasLeft = useRef(false)
  // Starts with the present value, so the first render does not count as leaving the form.
  const wasEditing = useRef(isEditing)
  // Has no dependency list because it waits for the button to be enabled, which none of the values
  // here announce. After adding a source, isEditing goes from true to false and wasLeft becomes
  // true; while the record is absent the button is disabled and the effect returns; the render
  // that brings the record gives it the focus.
  useEffect(() => {
    // Opening the form again sets wasLeft back to false, so a focus still waiting from before is
    // dropped.
    if (wasEditing.current !== isEditing) wasLeft.current = !isEditing
    wasEditing.current = isEditing
    // A new data source can be changed once it is known.
    if (!wasLeft.current || !editButton.current || editButton.current.disabled) return
    // Cleared before the check below, so there is one attempt for each leaving and later renders
    // do not pull the focus back.
    wasLeft.current = false
    // The body is the active element when the focused control was removed. If the user has already
    // moved to another control, it keeps the focus.
    if (document.activeElement === document.body) editButton.current.focus()
  })
  return editButton
}

/** One data source: to read, to change, or to add. */
export function DataSourceDetailPage() {
  const { t } = useTranslation()
  const detail = useDataSourceDetail()
  // Needed for the name in the delete question; until the list is there, an empty one stands in.
  const sources = useDataSources() ?? []
  // form feeds both the facts and the input fields, while record is the stored source. Title,
  // deletion and editing depend on record, which can be absent even in view mode.
  const { selection, setSelection, record, form, result, busy } = detail
  const [isDeleting, setIsDeleting] = useState(false)
  const { mode } = selection
  const isEditing = mode === 'new' || mode === 'edit'
  // Must stay above the early return below: React needs the same hooks in the same order at each
  // render.
  const editButton = useFocusAfterForm(isEditing)
  const titles = {
    none: t('sidebar.dataSources'),
    new: t('dataSources.add'),
    edit: t('dataSources.edit'),
    view: record?.name,
  }
  const header = (
    <PanelHeader title={titles[detail.isGone ? 'none' : mode]} actions={<HeaderMenu route="dataSources" />} />
  )
  // isGone outranks the mode: a source that vanishes during 'edit' leads to the empty page, with
  // the title of 'none'.
  if (mode === 'none' || detail.isGone) {
    return (
      <div className="flex h-full flex-col">
        {header}
        <EmptyPage icon={<Database />}>
          {t(detail.isGone ? 'dataSources.gone' : 'dataSources.selectOrCreate')}
        </EmptyPage>
      </div>
    )
  }

  // Save is the one submit button, and its disabled state also stops submission by the Enter key;
  // the others have type="button" so that they do not submit. Saving needs a name and a host, and
  // for an edit the record too, while testing needs just a host. keepsPassword holds as long as
  // the host equals the stored one, so changing the host ends it. The schema browser's key
  // contains updatedAt, so a changed record mounts it anew.
  return (
    <div className="flex h-full flex-col">
      {header}
      <ScrollArea className="@container/panel flex-1">
        <div className="mx-auto flex max-w-3xl flex-col gap-8 p-5">
          <form
            className="flex flex-col gap-8"
            onSubmit={(event) => {
              // Without this the browser would submit the form itself and load the page again.
              event.preventDefault()
              void detail.save()
            }}
          >
            <SettingsSection
              title={t('dataSources.connectionInfo')}
              description={t('dataSources.connectionInfoDesc')}
            >
              <SettingsCard divided={!isEditing}>
                {isEditing ? (
                  <SettingsCardContent>
                    <DataSourceForm
                      form={form}
                      onChange={detail.changeForm}
                      keepsPassword={form.host === record?.host}
                    />
                  </SettingsCardContent>
                ) : (
                  <DataSourceFacts form={form} />
                )}
                <SettingsCardFooter>
                  <Button
                    type="button"
                    variant="outline"
                    className="mr-auto"
                    disabled={busy === 'testing' || !form.host}
                    onClick={() => void detail.test()}
                  >
                    {busy === 'testing' ? <Spinner /> : <Plug />}
                    {t('dataSources.test')}
                  </Button>
                  {mode === 'view' && (
                    <>
                      <Button
                        type="button"
                        variant="ghost"
                        className="text-destructive-text"
                        disabled={!record}
                        onClick={() => setIsDeleting(true)}
                      >
                        {t('common.delete')}
                      </Button>
                      <Button
                        ref={editButton}
                        type="button"
                        variant="secondary"
                        disabled={!record}
                        onClick={() => setSelection({ mode: 'edit', id: selection.id })}
                      >
                        {t('dataSources.edit')}
                      </Button>
                    </>
                  )}
                  {isEditing && (
                    <>
                      <Button type="button" variant="secondary" onClick={detail.cancel}>
                        {t('common.cancel')}
                      </Button>
                      <Button
                        type="submit"
                        disabled={
                          busy === 'saving' || !form.name || !form.host || (mode === 'edit' && !record)
                        }
                      >
                        {busy === 'saving' && <Spinner />}
                        {t('common.save')}
                      </Button>
                    </>
                  )}
                </SettingsCardFooter>
              </SettingsCard>
            </SettingsSection>
            {result && <ConnectionStatus result={result} currentDatabase={form.database} />}
          </form>
          {mode === 'view' && record && (
            <SettingsSection title={t('dataSources.tables')}>
              <SettingsCard>
                <SettingsCardContent>
                  <SchemaBrowser key={`${record.id} ${record.updatedAt}`} dataSourceId={record.id} />
                </SettingsCardContent>
              </SettingsCard>
            </SettingsSection>
          )}
        </div>
      </ScrollArea>
      <ConfirmDialog
        open={isDeleting}
        question={t('dataSources.confirmDelete', { name: record && clearName(record, sources) })}
        description={t('dataSources.confirmDeleteDesc')}
        action={t('common.delete')}
        onConfirm={() => {
          // The dialog closes before the removal starts, so it neither waits for the outcome nor
          // offers a second confirmation meanwhile.
          setIsDeleting(false)
          void detail.remove()
        }}
        onCancel={() => setIsDeleting(false)}
      />
    </div>
  )
}
