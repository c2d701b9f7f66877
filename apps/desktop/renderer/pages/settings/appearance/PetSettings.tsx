import { Button } from '@lumet/ui/controls/Button'
import { FolderOpen, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { OrvanPet } from '@/components/pet/OrvanPet'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { usePetCompanion } from '@/hooks/use-pet-companion'

/** Whether there is a pet, and which. */
export function PetSettings() {
  const { t } = useTranslation()
  const { pets, petEnabled, setPetEnabled, selectedPetId, setSelectedPetId } = usePetCompanion()
  return (
    <SettingsSection title={t('settings.appearance.pet')} description={t('settings.appearance.petDesc')}>
      <SettingsCard>
        <SettingsToggle
          label={t('settings.appearance.petEnabled')}
          description={t('settings.appearance.petEnabledDesc')}
          checked={petEnabled}
          onCheckedChange={setPetEnabled}
        />
        {petEnabled &&
          pets.map(({ id, displayName, description, spritesheetUrl }, index) => (
            <SettingsRow
              // Two of the user's own may share an id.
              key={`${id}-${index}`}
              label={
                <span className="flex items-center gap-3">
                  <OrvanPet spritesheetUrl={spritesheetUrl} size={40} />
                  {displayName}
                </span>
              }
              description={description}
            >
              {id === selectedPetId ? (
                <span className="text-sm text-muted-foreground">{t('settings.appearance.petSelected')}</span>
              ) : (
                <Button variant="outline" size="sm" onClick={() => setSelectedPetId(id)}>
                  {t('settings.appearance.petSelect')}
                </Button>
              )}
            </SettingsRow>
          ))}
        {petEnabled && <CustomPets />}
      </SettingsCard>
    </SettingsSection>
  )
}

function CustomPets() {
  const { t } = useTranslation()
  const { refreshCustomPets } = usePetCompanion()
  const [folder, setFolder] = useState('~/.orvan/pets')
  useEffect(() => {
    window.desktopApi.getHomeDir().then(
      (home) => setFolder(`${home}/.orvan/pets`),
      () => {
        // The short name says it too.
      },
    )
  }, [])
  const openFolder = () =>
    window.desktopApi.openPetsFolder().then(setFolder, () => {
      // The page stays as it is.
    })
  return (
    <SettingsRow
      label={
        <>
          {t('settings.appearance.petCustom')}
          <span className="block text-xs font-normal text-muted-foreground">
            {t('settings.appearance.petCustomHint')}
          </span>
        </>
      }
      description={folder}
    >
      <Button variant="outline" size="sm" onClick={() => void openFolder()}>
        <FolderOpen />
        {t('settings.appearance.petOpenFolder')}
      </Button>
      <Button variant="outline" size="sm" onClick={() => void refreshCustomPets()}>
        <RefreshCw />
        {t('settings.appearance.petRefresh')}
      </Button>
    </SettingsRow>
  )
}
