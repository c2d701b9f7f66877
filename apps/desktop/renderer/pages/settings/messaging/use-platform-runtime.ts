import type { MessagingPlatform, MessagingPlatformRuntimeInfo } from '@lumet/shared/protocol/messaging-types'
import { useEffect, useState } from 'react'

/** How a platform is doing in this workspace, as the server says it. */
export function usePlatformRuntime(
  workspaceId: string,
  platform: MessagingPlatform,
): MessagingPlatformRuntimeInfo {
  const [runtime, setRuntime] = useState<MessagingPlatformRuntimeInfo>({
    platform,
    configured: false,
    connected: false,
    state: 'disconnected',
    updatedAt: 0,
  })
  useEffect(() => {
    let isLeft = false
    const take = (next: MessagingPlatformRuntimeInfo) =>
      // The answer to the question may be older than what was pushed meanwhile.
      setRuntime((shown) => (isLeft || next.updatedAt < shown.updatedAt ? shown : next))
    const undo = window.desktopApi.onMessagingPlatformStatus((id, changed, status) => {
      if (id === workspaceId && changed === platform) take(status)
    })
    window.desktopApi.getMessagingConfig().then(
      (config) => take(config.runtime[platform]),
      () => {},
    )
    return () => {
      isLeft = true
      undo()
    }
  }, [workspaceId, platform])
  return runtime
}
