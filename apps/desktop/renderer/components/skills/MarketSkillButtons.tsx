/*
 * Two buttons for one item of the skill market: one starts its installation, the other opens its
 * page in the browser. Neither keeps state of its own. The caller says whether an installation is
 * running and what a press does, while the address goes through the app shell's context.
 */
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { nameWith } from '@lumet/ui/lib/name-with'
import type { SkillMarketplaceItem } from '@lumet/shared/skills/skill-market'
import { Check, Download, ExternalLink } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { getAddressHost } from '@/lib/address-host'

export interface InstallButtonProps {
  item: SkillMarketplaceItem
  isInstalling: boolean
  onInstall: () => void
}

export function InstallButton({ item: { name, installed }, isInstalling, onInstall }: InstallButtonProps) {
  const { t } = useTranslation()
  // Serves as the visible text and, joined with the skill's name, as the accessible label, so that
  // the same button in many rows can be told apart by a screen reader.
  const text = t(installed ? 'skillMarketplace.installed' : 'skillMarketplace.install')
  return (
    <Button
      type="button"
      size="sm"
      variant={installed ? 'ghost' : 'secondary'}
      disabled={installed || isInstalling}
      aria-label={nameWith(text, name)}
      onClick={onInstall}
    >
      {isInstalling ? <Spinner /> : installed ? <Check /> : <Download />}
      {text}
    </Button>
  )
}

/** Leads to the skill's page in the web, if it has one. */
export function WebsiteButton({ item: { websiteUrl, sourceUrl } }: { item: SkillMarketplaceItem }) {
  const { onOpenUrl } = useAppShellContext()
  const url = websiteUrl ?? sourceUrl
  if (!/^https?:/i.test(url)) return null
  return <IconButton icon={ExternalLink} label={getAddressHost(url)} onClick={() => onOpenUrl(url)} />
}
