import { i18n } from '@lumet/shared/i18n/setup'
import type { StorageProblem } from '@lumet/shared/utils/storage-problems'
import { toast } from 'sonner'
import { renewStorage } from '@/lib/storage/renew-storage'
import type { Root } from './root'

/** Tells of a full disk, of files that had to be set aside and of missed automations, until the notice is closed. Gives back its undo. */
export function followStorageProblems({ api }: Root): () => void {
  const stop = api.onStorageProblem(show)
  api.takeStorageProblems().then(
    (problems) => problems.forEach(show),
    (error: unknown) => console.warn('[App] Failed to load storage problems:', error),
  )
  return stop
}

function show(problem: StorageProblem): void {
  if (problem.kind === 'full') {
    const key = problem.isReadOnly ? 'toast.diskReadOnly' : 'toast.diskFull'
    const description = i18n.t(`${key}Desc`)
    // Whoever closes it has mostly made room. Tried while there is none, the browser soon deletes all that pages stored.
    const onDismiss = renewStorage
    toast.error(i18n.t(key), { id: 'disk-full', duration: Infinity, description, onDismiss })
  } else if (problem.kind === 'missed') {
    const description = problem.names.join(', ')
    toast.warning(i18n.t('toast.automationsMissed'), { id: description, duration: Infinity, description })
  } else if (problem.kind === 'unreadable') {
    const { path } = problem
    const description = i18n.t('toast.settingsUnreadableDesc', { path })
    toast.error(i18n.t('toast.settingsUnreadable'), { id: path, duration: Infinity, description })
  } else if (problem.kind === 'left-out') {
    const { path, isFolderAway, isTranscript, isElsewhere } = problem
    const key = isFolderAway
      ? 'toast.workspaceAway'
      : isTranscript
        ? 'toast.transcriptLost'
        : isElsewhere
          ? 'toast.chatsElsewhere'
          : 'toast.fileLeftOut'
    const description = i18n.t(`${key}Desc`, { path })
    toast.warning(i18n.t(key), { id: path, duration: Infinity, description })
  } else if (problem.kind === 'copy-in-use') {
    const { path } = problem
    const description = i18n.t('toast.copyInUseDesc', { path })
    toast.error(i18n.t('toast.copyInUse'), { id: path, duration: Infinity, description })
    // A newer server may tell of other kinds, too.
  } else if (problem.kind === 'damaged') {
    const { path, keptAs, isRestored } = problem
    const key = isRestored ? 'toast.fileRestored' : 'toast.fileSetAside'
    const description = i18n.t(`${key}Desc`, { path, keptAs })
    toast.warning(i18n.t(key), { id: keptAs, duration: Infinity, description })
  }
}
