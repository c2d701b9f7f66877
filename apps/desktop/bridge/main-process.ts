import type { PageLink } from '../shell/page/page-link'
import type { BlockingRequests, MainNotices, MainRequests, WindowNotices } from './main-requests'

/** The shell's link to the main process, with the requests that this one knows. */
export interface MainProcess extends Pick<PageLink, 'windowId' | 'getFilePath'> {
  call<Name extends keyof MainRequests>(
    name: Name,
    ...args: Parameters<MainRequests[Name]>
  ): Promise<ReturnType<MainRequests[Name]>>
  ask<Name extends keyof BlockingRequests>(name: Name): ReturnType<BlockingRequests[Name]>
  tell<Name extends keyof MainNotices>(name: Name, ...args: Parameters<MainNotices[Name]>): void
  on<Name extends keyof WindowNotices>(name: Name, listener: WindowNotices[Name]): () => void
}
