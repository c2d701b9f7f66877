/** Whether the path is written for another family of systems than the server's, which a path of its own tells. */
export function isWrongPlatformPath(path: string, serverPath: string | undefined): boolean {
  if (!serverPath) return false
  return serverPath.startsWith('/') ? /^([a-z]:[\\/]|\\\\)/i.test(path) : path.startsWith('/')
}
