import { linkTarget } from '@lumet/core/link-target'
import { use, type KeyboardEvent, type MouseEvent, type ReactNode } from 'react'
import { usePlatform } from '../lib/platform-actions'
import { LinkContext, MarkdownContext } from './markdown-context'

/** Always opened by the host, never by the page itself. */
export function MarkdownLink({ href = '', children }: { href?: string; children?: ReactNode }) {
  const { onUrlClick, onFileClick } = use(MarkdownContext)
  const { onOpenUrl, onOpenFile } = usePlatform()
  const isInLink = use(LinkContext)
  const link = linkTarget(href)
  // An image in a link, such as a badge, leads where the link does: a click would open both.
  if (!link || isInLink) return <span>{children}</span>
  const open = link.kind === 'url' ? (onUrlClick ?? onOpenUrl) : (onFileClick ?? onOpenFile)
  const click = (event: MouseEvent) => {
    event.preventDefault()
    open?.(link.target)
  }
  // An address would be shown under the pointer, and a file's is of no use there.
  const asFile = {
    role: 'link',
    tabIndex: 0,
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      if (event.key === 'Enter') event.currentTarget.click()
    },
  }
  return (
    <a
      {...(link.kind === 'url' ? { href: link.target } : asFile)}
      title={link.target}
      onClick={click}
      onAuxClick={click}
    >
      <LinkContext value>{children}</LinkContext>
    </a>
  )
}
