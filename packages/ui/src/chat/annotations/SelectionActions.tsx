/*
 * Offers the two things that can be done with selected text, highlighting it or starting a
 * follow-up. It holds no state and knows nothing of the selection, which the owner must still have
 * when one of the callbacks is called.
 */
import { Highlighter, MessageSquarePlus } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../controls/Button'

export interface SelectionActionsProps {
  onHighlight: () => void
  onFollowUp: () => void
}

export function SelectionActions({ onHighlight, onFollowUp }: SelectionActionsProps) {
  const { t } = useTranslation()
  return (
    // A press here must not take the selection away.
    <div className="flex gap-0.5" onPointerDown={(event) => event.preventDefault()}>
      <Button type="button" variant="ghost" size="sm" onClick={onHighlight}>
        <Highlighter />
        {t('chat.highlight')}
      </Button>
      <Button type="button" variant="ghost" size="sm" onClick={onFollowUp}>
        <MessageSquarePlus />
        {t('chat.followUp')}
      </Button>
    </div>
  )
}
