/*
 * An input for a file path that can be typed or, unless the server is elsewhere, picked in a file
 * dialog. Both ways end in the same onChange, and the row keeps no state of its own.
 */
import { Button } from '@lumet/ui/controls/Button'
import { nameWith } from '@lumet/ui/lib/name-with'
import { useTranslation } from 'react-i18next'
import { SettingsInput } from '@/components/settings/SettingsInput'
import { orSayWhyNot } from '@/operations/say-why-not'

export interface TlsFileRowProps {
  label: string
  path: string
  onChange: (path: string) => void
  error?: string
}

/** A file of the server's machine. Only there can it be picked. */
export function TlsFileRow({ label, path, onChange, error }: TlsFileRowProps) {
  const { t } = useTranslation()
  const browse = async () => {
    // Takes the first path alone. An empty list leaves it undefined, and then the old path stays.
    const [chosen] = await window.desktopApi.openFileDialog()
    if (chosen) onChange(chosen)
  }
  return (
    <SettingsInput
      inCard
      label={label}
      value={path}
      onChange={onChange}
      placeholder={t('settings.server.notConfigured')}
      error={error}
      action={
        !window.desktopApi.isServerElsewhere() && (
          <Button
            variant="outline"
            size="sm"
            aria-label={nameWith(label, t('common.browse'))}
            onClick={() => void orSayWhyNot(browse(), 'toast.failedToOpenFile')}
          >
            {t('common.browse')}
          </Button>
        )
      }
    />
  )
}
