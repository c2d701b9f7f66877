export function bundleNode(entries: Record<string, string>, outputFolder: string): Promise<void>
