import { Button, type ButtonProps } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { useTranslation } from 'react-i18next'

/** What usually opens an `EditPopover`. */
export function EditButton({ className, ...props }: ButtonProps) {
  const { t } = useTranslation()
  return (
    <Button type="button" variant="ghost" className={cn('shadow-minimal', className)} {...props}>
      {t('common.edit')}
    </Button>
  )
}
