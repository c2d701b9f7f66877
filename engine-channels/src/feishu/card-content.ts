/*
 * Turns markdown and its options into the object of one card. buildCardContent sets the header and
 * the summary and takes the body from buildElements. That one chooses between a running card in
 * one element, a finished reply split at its tables, and a long finished reply whose end goes into
 * a closed panel at the place that findFold gives. No state is kept between calls.
 */
import { cutText, wholeCharacters } from '@lumet/core/cut-text'
import { endsInCode, FENCE, splitByTables } from './card-text'
import { statusBlock } from './status-labels'

const SUMMARY_LIMIT = 3500
const DEFAULT_THRESHOLD = 500

export interface Folding {
  /** Whether the end of a long finished reply is folded away. */
  collapsible?: boolean
  /** From how many UTF-16 units on; 500 when absent. */
  collapsibleThreshold?: number
}

export interface CardOptions extends Folding {
  title?: string
  isStreaming?: boolean
  statusLabel?: string
  showStopButton?: boolean
}

const plainText = (content: string) => ({ tag: 'plain_text', content })
const markdownElement = (content: string) => ({ tag: 'markdown', content })

const STOP_BUTTON = { tag: 'button', text: plainText('停止'), type: 'danger', value: { action: 'stop' } }

export function buildCardContent(markdown: string, options: CardOptions): object {
  const { title, isStreaming = false, showStopButton } = options
  const elements: object[] = buildElements(markdown, options)
  if (showStopButton) elements.push(STOP_BUTTON)
  return {
    schema: '2.0',
    config: { wide_screen_mode: true, summary: { content: cutText(markdown, SUMMARY_LIMIT) } },
    ...(title && {
      header: {
        title: plainText(isStreaming ? `${title} ...` : title),
        template: isStreaming ? 'blue' : 'green',
      },
    }),
    body: { elements },
  }
}

function buildElements(markdown: string, options: CardOptions): object[] {
  const { isStreaming, collapsible, collapsibleThreshold } = options
  const label = options.statusLabel ?? (isStreaming ? '生成中...' : '')
  const status = label && statusBlock(label)
  if (isStreaming) return [markdownElement(markdown + status)]
  // A threshold of 0 counts as absent. With the default, a reply of 500 units stays whole and one
  // of 501 is folded.
  if (!collapsible || markdown.length <= (collapsibleThreshold || DEFAULT_THRESHOLD))
    return splitByTables(markdown + status).map(markdownElement)
  const split = findFold(markdown)
  const rest = {
    tag: 'collapsible_panel',
    expanded: false,
    background_color: 'default',
    header: { title: plainText('查看更多') },
    elements: [markdownElement(markdown.slice(split))],
  }
  // The status goes above the panel, so it can be seen while the rest is folded.
  return [markdownElement(markdown.slice(0, split) + status), rest]
}

/** Behind a line or a word, and behind a block of code that ends soon. */
function findFold(markdown: string): number {
  // The search starts at 200, so a shorter first line is no place to fold.
  const lineEnd = markdown.indexOf('\n', 200)
  const rough = lineEnd === -1 ? wholeCharacters(markdown, 200) : lineEnd
  const space = markdown.lastIndexOf(' ', rough)
  // With a line end at 230 and the last space before it at 224, the fold is at 224. A space at 100
  // or earlier would show too little, so rough is taken.
  const split = space > 100 ? space : rough
  if (!endsInCode(markdown.slice(0, split))) return split
  const closing = markdown.indexOf(`\n${FENCE}`, split)
  // A block whose end is 500 or more units behind rough is cut open rather than shown in full.
  if (closing === -1 || closing >= rough + 500) return split
  const end = markdown.indexOf('\n', closing + 1)
  // Without a further line, the text ends with the fence, and the fold goes right behind its three
  // characters.
  return end === -1 ? closing + 1 + FENCE.length : end
}
