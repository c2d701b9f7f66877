import { useTranslation } from 'react-i18next'
import { shortenHome } from '@/lib/composer/folder-paths'
import { useHomeDir } from './use-home-dir'

/** Says in which folder one is; those in the home folder are named from there on. */
export function useFolderText(): (path: string) => string {
  const { t } = useTranslation()
  const homeDir = useHomeDir()
  return (path) => t('chat.inFolder', { path: shortenHome(path, homeDir).replace(/^~[/\\]/, '') })
}
