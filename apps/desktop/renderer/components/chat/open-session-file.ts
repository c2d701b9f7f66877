import { isAbsoluteDraftPath } from '@lumet/shared/config/drafts/draft-paths'
import { i18n } from '@lumet/shared/i18n/setup'
import { toast } from 'sonner'
import type { DesktopApi } from '../../../transport/desktop-api'

export interface SessionFolders {
  /** In which the agent works. */
  working: string | undefined
  /** Where it puts what it makes for the chat. */
  own: string | undefined
}

/** Opens a file that the agent has named, perhaps from another folder than the one in which it works. */
export async function openSessionFile(
  api: Pick<DesktopApi, 'searchFiles'>,
  named: string,
  { working, own }: SessionFolders,
  open: (path: string) => void,
): Promise<void> {
  const find = async (path: string) => {
    const [, folder, name] = /^(.+)[/\\]([^/\\]+)$/.exec(path) ?? []
    if (!folder || !name || !isAbsoluteDraftPath(path)) return []
    const found = await api.searchFiles(folder, name).catch(() => [])
    return found.filter((file) => file.type === 'file' && file.name === name)
  }
  const path = resolvePath(named, working)
  const sameName = await find(path)
  if (sameName.some((file) => file.path === path)) return open(path)
  const isRelative = path !== named
  const [ofChat] = isRelative && own ? await find(`${own}/${named.split(/[/\\]/).at(-1)}`) : []
  if (ofChat) return open(ofChat.path)
  const [closest, ...others] = sameName
  if (!closest || others.length > 0) return open(path)
  open(closest.path)
  toast.info(i18n.t('chat.openedClosestMatch', { path: closest.relativePath }))
}

function resolvePath(path: string, baseFolder: string | undefined): string {
  if (isAbsoluteDraftPath(path) || path.startsWith('~/') || !baseFolder) return path
  return `${baseFolder.replace(/[/\\]+$/, '')}/${path.replace(/^\.\//, '')}`
}
