/** What the host gives a channel beside its settings. */
export interface ChannelOptions {
  /** The address of a proxy through which the platform is reached. */
  proxy?: string
  groupHistoryPath?: string
  /** Whether the channel listens to the bridge itself, instead of being told by the host. */
  registerBridgeEvents?: boolean
}
