import { Paperclip } from 'lucide-react'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { FreeFormInputContextBadge } from './ContextBadge'

export interface AttachButtonProps {
  count: number
  onFiles: (files: File[]) => void
  disabled?: boolean
  compact?: boolean
  isExpanded?: boolean
}

export function AttachButton({ count, onFiles, disabled, compact, isExpanded }: AttachButtonProps) {
  const { t } = useTranslation()
  const picker = useRef<HTMLInputElement>(null)
  const invitation = compact ? t('chat.attach') : t('chat.attachFiles')
  return (
    <>
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          onFiles([...(currentTarget.files ?? [])])
          // The same file can be chosen again.
          currentTarget.value = ''
        }}
      />
      <FreeFormInputContextBadge
        icon={<Paperclip />}
        label={count > 0 ? t('chat.filesCount', { count }) : invitation}
        tooltip={t('chat.attachFilesTooltip')}
        hasSelection={count > 0}
        isExpanded={isExpanded}
        disabled={disabled}
        onClick={() => picker.current?.click()}
      />
    </>
  )
}
