/*
 * Draws a switch for each source in the shared atom and turns a flip into a new list of slugs. The
 * list belongs to the parent: nothing is kept here, so a switch moves once the parent passes the
 * new list back. Without sources, a line of text takes the place of the card.
 */
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { sourcesAtom } from '@/atoms/page-cells'
import { SourceAvatar } from '@/components/icons/SourceAvatar'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'

export interface DefaultSourcesProps {
  /** May name sources that can't be read at the moment; they keep their place. */
  enabledSlugs: string[]
  /**
   * Gets the whole new list, not just the slug that was switched.
   */
  onChange: (slugs: string[]) => void
}

/** The sources with which new chats of the workspace begin. */
export function DefaultSources({ enabledSlugs, onChange }: DefaultSourcesProps) {
  const { t } = useTranslation()
  const sources = useAtomValue(sourcesAtom)
  return (
    <SettingsSection
      title={t('settings.workspace.defaultSources')}
      description={t('settings.workspace.defaultSourcesDesc')}
    >
      {sources.length === 0 && (
        <p className="px-1 text-sm text-muted-foreground">{t('settings.workspace.noSourcesConfigured')}</p>
      )}
      {sources.length > 0 && (
        <SettingsCard>
          {sources.map((source) => {
            // Switching on appends the slug, switching off filters it out. From ['a', 'gone'],
            // switching on 'b' gives ['a', 'gone', 'b'], so a slug without a row isn't lost.
            const { slug, name, tagline } = source.config
            return (
              <SettingsToggle
                key={slug}
                label={
                  <span className="flex items-center gap-1.5">
                    <SourceAvatar source={source} size="xs" /> {name}
                  </span>
                }
                description={tagline}
                checked={enabledSlugs.includes(slug)}
                onCheckedChange={(isOn) =>
                  onChange(isOn ? [...enabledSlugs, slug] : enabledSlugs.filter((other) => other !== slug))
                }
              />
            )
          })}
        </SettingsCard>
      )}
    </SettingsSection>
  )
}
