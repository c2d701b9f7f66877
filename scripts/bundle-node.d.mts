/**
 * Keys name the outputs, values their sources; resolves to the paths written.
 */
export function bundleNode(
  entries: Record<string, string>,
  outputFolder: string,
  options?: { withLibraries?: boolean },
): Promise<string[]>
