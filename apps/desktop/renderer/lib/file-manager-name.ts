/*
 * Names the system's file manager, translated only outside macOS and Windows.
 */
import { i18n } from '@lumet/shared/i18n/setup'
import { isMac, isWindows } from './platform'

export function getFileManagerName(): string {
  if (isMac) return 'Finder'
  return isWindows ? 'Explorer' : i18n.t('preview.fileManager')
}
