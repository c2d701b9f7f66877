import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { i18n } from '@lumet/shared/i18n/setup'
import { toast } from 'sonner'
import { sayWhyNot } from '@/operations/say-why-not'

/** True once it is gone. The lists hear of it from the server. */
export async function deleteSource(workspaceId: string, { config }: LoadedSource): Promise<boolean> {
  try {
    await window.desktopApi.deleteSource(workspaceId, config.slug)
    toast.success(i18n.t('toast.deletedSource', { name: config.name }))
    return true
  } catch (error) {
    sayWhyNot(error, 'toast.failedToDeleteSource')
    return false
  }
}
