import { Button, type ButtonProps } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { nameWith } from '@lumet/ui/lib/name-with'
import { useTranslation } from 'react-i18next'

interface EditButtonProps extends ButtonProps {
  /** What it changes: a page has several, and who listens to it doesn't see where they stand. */
  of: string
}

/** What usually opens an `EditPopover`. */
export function EditButton({ of, className, ...props }: EditButtonProps) {
  const { t } = useTranslation()
  return (
    <Button
      type="button"
      variant="ghost"
      aria-label={nameWith(t('common.edit'), of)}
      className={cn('shadow-minimal', className)}
      {...props}
    >
      {t('common.edit')}
    </Button>
  )
}
