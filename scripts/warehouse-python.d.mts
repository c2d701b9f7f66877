/**
 * Gives TypeScript callers the type of the script's one export.
 */
export function linkWarehousePython(root: string): void
