/*
 * Draws code within a sentence, styled by its class alone.
 */
import type { ReactNode } from 'react'

export function InlineCode({ children }: { children?: ReactNode }) {
  return <code className="markdown-inline-code">{children}</code>
}
