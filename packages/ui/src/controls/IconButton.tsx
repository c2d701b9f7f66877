import type { LucideIcon } from 'lucide-react'
import { cn } from '../lib/cn'
import { nameWith } from '../lib/name-with'
import { Button, type ButtonProps } from './Button'
import { Tooltip, TooltipContent, TooltipTrigger } from './Tooltip'

export interface IconButtonProps extends Omit<ButtonProps, 'children' | 'asChild'> {
  icon: LucideIcon
  /** Read out, and shown while the pointer rests on it. */
  label: string
  /** What it acts on, where several stand in a list: only read out. */
  of?: string
}

export function IconButton({
  icon: Icon,
  label,
  of,
  variant = 'ghost',
  size = 'icon-sm',
  type = 'button',
  className,
  ...props
}: IconButtonProps) {
  return (
    <Tooltip isDescription={false}>
      <TooltipTrigger>
        <Button
          variant={variant}
          size={size}
          type={type}
          aria-label={of ? nameWith(label, of) : label}
          className={cn('text-muted-foreground hover:text-foreground', className)}
          {...props}
        >
          <Icon />
        </Button>
      </TooltipTrigger>
      <TooltipContent side="bottom">{label}</TooltipContent>
    </Tooltip>
  )
}
