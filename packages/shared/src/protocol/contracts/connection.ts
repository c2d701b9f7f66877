import { RECONNECTED_CHANNEL } from '../connection-state'
import { push } from '../contract'

/** What a window's own client tells its page. */
export const CONNECTION = {
  onReconnected: push<[isStale: boolean]>(RECONNECTED_CHANNEL),
}
