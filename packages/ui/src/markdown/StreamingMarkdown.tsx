import { Markdown, type MarkdownProps } from './Markdown'

export interface StreamingMarkdownProps extends Pick<MarkdownProps, 'mode' | 'onUrlClick' | 'onFileClick'> {
  /** What has arrived so far. */
  content: string
  isStreaming: boolean
}

/** A text that is still arriving. Only its last block is drawn again with each piece. */
export function StreamingMarkdown({ content, ...props }: StreamingMarkdownProps) {
  return <Markdown {...props}>{content}</Markdown>
}
