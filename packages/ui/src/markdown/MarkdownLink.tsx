import { use, type MouseEvent, type ReactNode } from 'react'
import { usePlatform } from '../lib/platform-actions'
import { linkTarget } from './link-target'
import { MarkdownContext } from './markdown-context'

/** Always opened by the host, never by the page itself. */
export function MarkdownLink({ href = '', children }: { href?: string; children?: ReactNode }) {
  const { onUrlClick, onFileClick } = use(MarkdownContext)
  const { onOpenUrl, onOpenFile } = usePlatform()
  const link = linkTarget(href)
  if (!link) return <span>{children}</span>
  const open = link.kind === 'url' ? (onUrlClick ?? onOpenUrl) : (onFileClick ?? onOpenFile)
  const click = (event: MouseEvent) => {
    event.preventDefault()
    open?.(link.target)
  }
  return (
    <a href={link.kind === 'url' ? link.target : '#'} title={link.target} onClick={click} onAuxClick={click}>
      {children}
    </a>
  )
}
