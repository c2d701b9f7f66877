/**
 * Both paths are relative to the repository root; an existing output is overwritten.
 */
export function bundlePageScript(source: string, output: string): Promise<void>
