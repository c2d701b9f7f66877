import { Button } from '@lumet/ui/controls/Button'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { FieldError } from '@/components/settings/SettingsField'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { orSayWhyNot } from '@/operations/say-why-not'

export interface TlsFileRowProps {
  label: string
  path: string
  onChange: (path: string) => void
  error?: string
}

export function TlsFileRow({ label, path, onChange, error }: TlsFileRowProps) {
  const { t } = useTranslation()
  const id = useId()
  const browse = async () => {
    const [chosen] = await window.desktopApi.openFileDialog()
    if (chosen) onChange(chosen)
  }
  return (
    <SettingsRow
      label={
        <>
          {label}
          {error && <FieldError id={id}>{error}</FieldError>}
        </>
      }
      action={
        <Button
          variant="outline"
          size="sm"
          aria-label={`${label}: ${t('common.browse')}`}
          onClick={() => void orSayWhyNot(browse(), 'toast.failedToOpenFile')}
        >
          {t('common.browse')}
        </Button>
      }
    >
      <span title={path} className="max-w-[200px] truncate text-sm text-muted-foreground">
        {path || t('settings.server.notConfigured')}
      </span>
    </SettingsRow>
  )
}
