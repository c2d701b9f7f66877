import { useLoaded } from '@lumet/ui/lib/use-loaded'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'

/** The app's own tool has a place of its own in chats. */
const load = async () => {
  const mappings = await window.desktopApi.getToolIconMappings()
  return mappings.filter(({ id }) => id !== 'lumet-agent')
}

/** Which icon chats show for which command. */
export function ToolIcons() {
  const { t } = useTranslation()
  const { value: tools = [], error } = useLoaded('tool-icons', load)
  return (
    <SettingsSection
      title={t('settings.appearance.toolIcons')}
      description={t('settings.appearance.toolIconsDesc')}
    >
      <SettingsCard divided={false} className="max-h-[480px] overflow-y-auto">
        <table className="w-full text-sm">
          <thead className="sticky top-0 bg-background text-left text-xs text-muted-foreground">
            <tr className="border-b">
              <th className="w-px py-2 pr-4 pl-4 font-medium">{t('settings.appearance.iconHeader')}</th>
              <th className="w-[150px] py-2 font-medium">{t('settings.appearance.toolHeader')}</th>
              <th className="py-2 pr-4 font-medium">{t('settings.appearance.commandsHeader')}</th>
            </tr>
          </thead>
          <tbody>
            {tools.map(({ id, displayName, iconDataUrl, commands }) => (
              <tr key={id} className="border-b last:border-0">
                <td className="py-2 pl-4">
                  <img src={iconDataUrl} alt={displayName} className="size-5" />
                </td>
                <td className="py-2 pr-2 font-medium">{displayName}</td>
                <td className="py-2 pr-4">
                  <span className="flex flex-wrap gap-1">
                    {commands.map((command) => (
                      <code key={command} className="rounded-sm bg-foreground/6 px-1.5 py-px text-xs">
                        {command}
                      </code>
                    ))}
                  </span>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
        {tools.length === 0 && (
          <p className="p-6 text-center text-sm text-muted-foreground">
            {error ?? t('settings.appearance.noToolIcons')}
          </p>
        )}
      </SettingsCard>
    </SettingsSection>
  )
}
