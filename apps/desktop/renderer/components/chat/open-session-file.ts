import { isAbsoluteDraftPath } from '@lumet/shared/config/drafts/draft-paths'
import { i18n } from '@lumet/shared/i18n/setup'
import { toast } from 'sonner'
import type { DesktopApi } from '../../../transport/desktop-api'

/** Opens a file that the agent has named, perhaps from another folder than the one in which it works. */
export async function openSessionFile(
  api: Pick<DesktopApi, 'searchFiles'>,
  named: string,
  baseFolder: string | undefined,
  open: (path: string) => void,
): Promise<void> {
  const path = resolvePath(named, baseFolder)
  const [, folder, name] = /^(.+)[/\\]([^/\\]+)$/.exec(path) ?? []
  if (!folder || !name || !isAbsoluteDraftPath(path)) return open(path)
  const found = await api.searchFiles(folder, name).catch(() => [])
  const sameName = found.filter((file) => file.type === 'file' && file.name === name)
  const [closest, ...others] = sameName
  if (!closest || others.length > 0 || closest.path === path) return open(path)
  open(closest.path)
  toast.info(i18n.t('chat.openedClosestMatch', { path: closest.relativePath }))
}

function resolvePath(path: string, baseFolder: string | undefined): string {
  if (isAbsoluteDraftPath(path) || path.startsWith('~/') || !baseFolder) return path
  return `${baseFolder.replace(/[/\\]+$/, '')}/${path.replace(/^\.\//, '')}`
}
