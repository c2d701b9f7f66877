import { fitFileName } from '@lumet/shared/utils/fit-file-name'

/** Makes a name safe as one part of a path, on every system. */
export function sanitizeFilename(name: string): string {
  const safe = name
    // An agent that names the file in a command writes an "ö" as one sign, where a Mac may have written two.
    .normalize()
    .replace(/[/\\<>:"|?*]/g, '_')
    .replace(/[\u0000-\u001f]/g, '')
    .replace(/\.{2,}/g, '.')
    .replace(/^[.\s]+|[.\s]+$/g, '')
  return fitFileName(safe) || 'unnamed'
}
