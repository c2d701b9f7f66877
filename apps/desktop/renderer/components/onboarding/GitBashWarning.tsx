/*
 * Helps the user provide Git Bash: by downloading it, having it looked for again, or choosing
 * where it is. Only the path being edited and whether its field is shown are held here; looking,
 * browsing and accepting a path are the parent's work, reached through the props. Browsing doesn't
 * submit anything: it fills the field, and the path goes to `onUsePath` when the user presses the
 * button beneath it.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { cn } from '@lumet/ui/lib/cn'
import { Download, FolderOpen, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { openOutside } from '@/operations/open-url'
import { StepFormLayout } from './StepFormLayout'

const DOWNLOAD_URL = 'https://git-scm.com/downloads/win'
const PANEL = 'flex flex-col items-start gap-2 rounded-xl bg-background-elevated p-4 text-sm shadow-minimal'

export interface GitBashWarningProps {
  /** Where it was found, if it was. */
  path?: string
  /**
   * While true, the recheck and its turning icon show that the search is running, and the button
   * is disabled.
   */
  isRechecking?: boolean
  errorMessage?: string
  /** Gives the chosen path, or null. */
  onBrowse: () => Promise<string | null>
  /**
   * Gets the path without spaces at its ends, and never an empty one.
   */
  onUsePath: (path: string) => void
  onRecheck: () => void
  onBack: () => void
  onClearError?: () => void
}

/** On Windows the agent's commands need a shell that the system does not have. */
export function GitBashWarning({
  path: foundPath = '',
  isRechecking = false,
  errorMessage,
  onBrowse,
  onUsePath,
  onRecheck,
  onBack,
  onClearError,
}: GitBashWarningProps) {
  const { t } = useTranslation()
  // The prop gives only the first value, so a later one doesn't overwrite what the user has chosen
  // or typed.
  const [path, setPath] = useState(foundPath)
  const [isPathShown, setPathShown] = useState(false)
  const browse = async () => {
    const chosen = await onBrowse()
    // Without a choice, the path and the two buttons stay as they were.
    if (!chosen) return
    setPath(chosen)
    // Nothing sets this back, so the field stays open for corrections and takes the place of the
    // recheck and browse buttons.
    setPathShown(true)
  }
  return (
    <StepFormLayout
      title={t('onboarding.gitBash.title')}
      description={t('onboarding.gitBash.description')}
      actions={
        <Button variant="ghost" className="w-full max-w-50" onClick={onBack}>
          {t('common.back')}
        </Button>
      }
    >
      <div className="flex flex-col gap-3">
        <section className={PANEL}>
          <h2 className="font-medium">{t('onboarding.gitBash.installTitle')}</h2>
          <p className="text-muted-foreground">{t('onboarding.gitBash.installDesc')}</p>
          <Button variant="secondary" onClick={() => openOutside(DOWNLOAD_URL)}>
            <Download />
            {t('onboarding.gitBash.download')}
          </Button>
        </section>
        <section className={PANEL}>
          <h2 className="font-medium">{t('onboarding.gitBash.alreadyInstalled')}</h2>
          <p className="text-muted-foreground">{t('onboarding.gitBash.customPath')}</p>
          {isPathShown ? (
            <>
              <Input
                value={path}
                placeholder={t('onboarding.gitBash.pathPlaceholder')}
                onChange={({ target }) => {
                  // The text is kept as typed and trimmed only for the button: a field of three
                  // spaces trims to nothing and leaves the button disabled.
                  setPath(target.value)
                  // Lets the parent drop an error that was about the former text.
                  onClearError?.()
                }}
              />
              <Button disabled={!path.trim()} onClick={() => onUsePath(path.trim())}>
                {t('onboarding.gitBash.useThisPath')}
              </Button>
              {errorMessage && <p className="text-destructive-text">{errorMessage}</p>}
            </>
          ) : (
            <div className="flex gap-2">
              <Button variant="secondary" disabled={isRechecking} onClick={onRecheck}>
                <RefreshCw className={cn(isRechecking && 'animate-spin')} />
                {t(isRechecking ? 'common.checking' : 'onboarding.gitBash.recheck')}
              </Button>
              <Button variant="secondary" onClick={() => void browse()}>
                <FolderOpen />
                {t('onboarding.gitBash.browse')}
              </Button>
            </div>
          )}
        </section>
      </div>
    </StepFormLayout>
  )
}
