import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'

/** Lets the user choose a folder. Nothing happens when they choose none. */
export function useDirectoryPicker(onPick: (folder: string) => void): () => Promise<void> {
  const { t } = useTranslation()
  return async () => {
    try {
      const folder = await window.desktopApi.openFolderDialog()
      if (folder) onPick(folder)
    } catch (error) {
      toast.error(t('toast.failedToOpenFolderPicker'), { description: (error as Error).message })
    }
  }
}
