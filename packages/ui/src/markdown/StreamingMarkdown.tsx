import { Markdown, type MarkdownProps } from './Markdown'

export interface StreamingMarkdownProps extends Pick<MarkdownProps, 'mode' | 'onUrlClick' | 'onFileClick'> {
  content: string
  isStreaming: boolean
}

/** A text while it arrives; once it is whole its headings can be closed. */
export function StreamingMarkdown({ content, isStreaming, ...props }: StreamingMarkdownProps) {
  return (
    <Markdown isStreaming={isStreaming} collapsible={!isStreaming} {...props}>
      {content}
    </Markdown>
  )
}
