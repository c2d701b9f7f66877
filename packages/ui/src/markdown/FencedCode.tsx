import { use } from 'react'
import { CodeBlock } from './CodeBlock'
import { MarkdownContext } from './markdown-context'

export interface FencedCodeProps {
  code: string
  language: string
}

export function FencedCode({ code, language }: FencedCodeProps) {
  const { mode } = use(MarkdownContext)
  return <CodeBlock code={code} language={language} mode={mode === 'minimal' ? 'full' : mode} />
}
