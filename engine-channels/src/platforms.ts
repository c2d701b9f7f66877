import type { ChannelPlugin } from './plugin'

/** The platforms by the `type` that settings name. Each is loaded only when a channel of its kind is configured. */
export const platforms: Record<string, () => Promise<{ plugin: ChannelPlugin }>> = {
  brimfel: () => import('./brimfel/plugin'),
  feishu: () => import('./feishu/plugin'),
  qq: () => import('./qq/plugin'),
  telegram: () => import('./telegram/plugin'),
  wecom: () => import('./wecom/plugin'),
  weixin: () => import('./weixin/plugin'),
}
