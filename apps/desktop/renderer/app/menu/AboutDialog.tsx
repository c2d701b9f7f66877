import { APP_VERSION, BRAND } from '@lumet/shared/config/branding'
import { Dialog, DialogContent, DialogTitle } from '@lumet/ui/controls/Dialog'
import { ExternalLink } from 'lucide-react'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'

export interface AboutDialogProps {
  open: boolean
  /**
   * Gets the wanted state. Nothing closes until the caller passes it back as `open`.
   */
  onOpenChange: (open: boolean) => void
}

export function AboutDialog({ open, onOpenChange }: AboutDialogProps) {
  // The entries are keyed by their `url` below, so no two of them may share one.
  const { appName, creditsShort, creditsEntries, copyright } = BRAND
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-96" aria-describedby={undefined}>
        <div className="flex flex-col items-center gap-1 py-4">
          <RozavUvorarSymbol className="mb-3 size-16" />
          <DialogTitle>{appName}</DialogTitle>
          {APP_VERSION && <p className="text-muted-foreground">Version {APP_VERSION}</p>}
        </div>
        {creditsEntries.length > 0 && <p className="text-center">{creditsShort}</p>}
        {creditsEntries.map(({ name, role, url }) => (
          <a
            key={url}
            href={url}
            target="_blank"
            rel="noopener noreferrer"
            className="group flex items-center gap-2 rounded-lg p-3 shadow-minimal transition-colors hover:bg-foreground/4"
          >
            <span className="min-w-0 flex-1">
              <span className="block truncate font-medium">{name}</span>
              <span className="block truncate text-muted-foreground">{role}</span>
            </span>
            <ExternalLink className="size-3.5 opacity-0 group-hover:opacity-60" />
          </a>
        ))}
        {copyright && (
          <p className="border-t pt-3 text-center text-[11px] text-muted-foreground">{copyright}</p>
        )}
      </DialogContent>
    </Dialog>
  )
}
