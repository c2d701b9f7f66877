import { useLoaded } from '@lumet/ui/lib/use-loaded'
import { useAtomValue } from 'jotai'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { getEditConfig } from '@/components/edit-popover/edit-configs'
import { EditButton } from '@/components/edit-popover/EditButton'
import { EditPopover } from '@/components/edit-popover/EditPopover'
import { Info_Badge } from '@/components/info/Info_Badge'
import { Info_DataTable } from '@/components/info/Info_DataTable'
import { sortable } from '@/components/info/table-cells'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { recordColumns } from '@/components/ui/record-table/record-columns'

type ToolIcon = Awaited<ReturnType<typeof window.desktopApi.getToolIconMappings>>[number]

/** The app's own tool has a place of its own in chats. */
const loadTools = async () =>
  (await window.desktopApi.getToolIconMappings()).filter(({ id }) => id !== 'lumet-agent')
const loadPath = async () => `${await window.desktopApi.getHomeDir()}/.lumet-dadud/tool-icons/tool-icons.json`

const column = recordColumns<ToolIcon>()
const NONE: ToolIcon[] = []

/** Which icon chats show for which command. */
export function ToolIcons() {
  const { t } = useTranslation()
  const [edits, setEdits] = useState(0)
  const { value: tools, error } = useLoaded(`tool-icons:${edits}`, loadTools)
  const { value: path } = useLoaded('path', loadPath)
  // An agent on another machine can't reach this one's file.
  const canEdit = !useAtomValue(windowWorkspaceAtom)?.remoteServer
  const columns = useMemo(
    () => [
      column.display({
        id: 'icon',
        header: t('settings.appearance.iconHeader'),
        cell: ({ row: { original } }) => (
          <img src={original.iconDataUrl} alt={original.displayName} className="size-5" />
        ),
        minSize: 60,
        size: 60,
        maxSize: 60,
      }),
      column.accessor('displayName', {
        header: sortable(t('settings.appearance.toolHeader')),
        cell: ({ row }) => <span className="font-medium">{row.original.displayName}</span>,
        minSize: 150,
      }),
      column.accessor(({ commands }) => commands.join(' '), {
        id: 'commands',
        header: t('settings.appearance.commandsHeader'),
        cell: ({ row }) => (
          <span className="flex flex-wrap gap-1">
            {row.original.commands.map((command) => (
              <Info_Badge key={command} color="muted" className="font-mono">
                {command}
              </Info_Badge>
            ))}
          </span>
        ),
        meta: { fillWidth: true },
      }),
    ],
    [t],
  )
  return (
    <SettingsSection
      title={t('settings.appearance.toolIcons')}
      description={t('settings.appearance.toolIconsDesc')}
      action={
        path &&
        canEdit && (
          <EditPopover
            {...getEditConfig('edit-tool-icons', path, t)}
            trigger={<EditButton of={t('settings.appearance.toolIcons')} />}
            onOpenChange={(isOpen) => !isOpen && setEdits((count) => count + 1)}
          />
        )
      }
    >
      <SettingsCard>
        <Info_DataTable
          columns={columns}
          data={tools ?? NONE}
          loading={!tools && !error}
          error={error}
          searchable={{ placeholder: t('settings.appearance.searchTools') }}
          emptyContent={t('settings.appearance.noToolIcons')}
          maxHeight={480}
        />
      </SettingsCard>
    </SettingsSection>
  )
}
