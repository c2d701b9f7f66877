import { realpath } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { isAbsolute, normalize } from 'node:path'
import { isKeyFile } from '@lumet/shared/config/key-files'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { isPathInsideOrEqual } from '@lumet/shared/utils/paths'
import { findStoredPath } from '@lumet/shared/utils/stored-names'

/** Credentials and keys, wherever they lie. Each pattern sees the whole path. */
const SENSITIVE_PATHS = [
  /\.ssh[/\\]/,
  /\.gnupg[/\\]/,
  /\.aws[/\\]credentials/,
  /\.env$/,
  /\.env\./,
  /credentials\.json$/,
  /secrets?\./i,
  /\.pem$/,
  /\.key$/,
]

/**
 * Gives the real path behind one that a client names, or raises when the client may not read it. Only the path given
 * back may be used. The home and the temporary folder are always allowed.
 */
export async function validateFilePath(
  filePath: string,
  additionalAllowedDirs: string[] = [],
): Promise<string> {
  let path = normalize(filePath)
  if (path.startsWith('~')) path = homedir() + path.slice(1)
  if (!isAbsolute(path)) throw new Error('Only absolute file paths are allowed')
  const roots = [homedir(), tmpdir(), ...additionalAllowedDirs].filter(Boolean)
  // Windows signs in to the machine that `\\machine\folder` names as soon as one looks there, and a text may name any.
  if (path.startsWith('\\\\') && !roots.some((root) => isPathInsideOrEqual(root, path))) {
    throw new Error('Access denied: file path is outside allowed directories')
  }
  path = await findStoredPath(path)
  // A missing file fails when it is read, with an error that says so.
  const realPath = await realpath(path).catch(() => path)

  const realRoots = await Promise.all(roots.map(realPathOrSame))
  if (![...roots, ...realRoots].some((root) => isPathInsideOrEqual(root, realPath))) {
    throw new Error('Access denied: file path is outside allowed directories')
  }
  if (SENSITIVE_PATHS.some((pattern) => pattern.test(realPath)) || isKeyFile(realPath)) {
    throw new Error('Access denied: cannot read sensitive files')
  }
  return realPath
}

/** The folders of a workspace that its clients may read beside the usual ones. */
export function getWorkspaceAllowedDirs(workspaceId: string | null | undefined): string[] {
  const workspace = workspaceId ? getWorkspaceByNameOrId(workspaceId) : undefined
  if (!workspace) return []
  const workingDirectory = loadWorkspaceConfig(workspace.rootPath)?.defaults?.workingDirectory
  return [workspace.rootPath, ...(workingDirectory ? [workingDirectory] : [])]
}

async function realPathOrSame(path: string): Promise<string> {
  try {
    await untilAnswering(path)
    return await realpath(path)
  } catch {
    return path
  }
}
