import { VIEWER_URL } from '@lumet/shared/config/branding'

export function getViewerAddress(sharedId?: string): string {
  return `${VIEWER_URL}/s/api${sharedId === undefined ? '' : `/${encodeURIComponent(sharedId)}`}`
}

/** Whether the copy is gone. The service may have dropped it by itself. */
export async function deleteSharedCopy(sharedId: string, signal?: AbortSignal): Promise<boolean> {
  const { ok, status } = await fetch(getViewerAddress(sharedId), { method: 'DELETE', signal })
  return ok || status === 404 || status === 410
}
