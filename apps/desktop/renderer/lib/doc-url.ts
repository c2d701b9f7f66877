import { BRAND } from '@lumet/shared/config/branding'

export type DocFeature =
  | 'app-settings'
  | 'themes'
  | 'permissions'
  | 'preferences'
  | 'workspaces'
  | 'automations'
  | 'labels'
  | 'skills'
  | 'sources'
  | 'sources-api'
  | 'sources-mcp'
  | 'sources-local'

/** Where the brand's help tells of the feature; nothing for a brand without help. */
export function getDocUrl(feature: DocFeature): string | undefined {
  const [help] = BRAND.helpMenuLinks
  return help && `${help.url}#${feature}`
}
