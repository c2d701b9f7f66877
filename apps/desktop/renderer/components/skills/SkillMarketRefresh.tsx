/*
 * A button that loads the market anew. It reads the same atom as the list, so it spins and is
 * disabled during a load that was started elsewhere too. It takes only the actions, since
 * useSkillMarket would load and subscribe a second time.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue } from 'jotai'
import { RefreshCw } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { skillMarketAtom } from '@/atoms/skill-market'
import { useSkillMarketActions } from './use-skill-market'

/** Stands in the header over the market's list. */
export function SkillMarketRefresh() {
  const { t } = useTranslation()
  const { isLoading } = useAtomValue(skillMarketAtom)
  const { reload } = useSkillMarketActions()
  return (
    <IconButton
      icon={RefreshCw}
      label={t('common.refresh')}
      disabled={isLoading}
      className={cn(isLoading && '[&_svg]:animate-spin')}
      onClick={() => void reload()}
    />
  )
}
