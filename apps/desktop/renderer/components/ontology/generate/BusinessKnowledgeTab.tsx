/*
 * Lets the user type text and pick files, and shows either the text editor or a preview in one
 * shared area. The text, the file list and the contents read from the files all come from the hook
 * result passed in as a prop; the component itself holds only which file is previewed and whether
 * the typed text is being edited or read. Pressing a file's chip puts that file in the shared
 * area, and pressing it again brings back the typed text in the mode it was left in.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Textarea } from '@lumet/ui/controls/Textarea'
import { cn } from '@lumet/ui/lib/cn'
import { Markdown } from '@lumet/ui/markdown/Markdown'
import { FilePlus, X } from 'lucide-react'
import { useState } from 'react'
import { useTransportConnectionState } from '@/hooks/use-transport-connection-state'
import type { BusinessKnowledge } from './use-business-knowledge'

/**
 * Stands in for the longer hint on a remote connection, where the button that the longer one
 * mentions isn't drawn.
 */
const TEXT_HINT = '可在此直接输入业务知识。'
const FILE_HINT = '可在此直接输入业务知识，也可用上方「添加文件」按钮选择 .md 文件。两者可共存。'
/**
 * Follows the hint inside the placeholder, so it is never part of the value: the text stays empty
 * until the user types.
 */
const EXAMPLE = `例：
## 退款率
退款率 = 退款订单数 / 已支付订单数，按支付日期统计。

## 订单状态
paid 已支付，shipped 已发货，returned 已退货`

/**
 * Gives 'notes.md' for '/home/notes.md'. Without a slash lastIndexOf returns -1, the slice starts
 * at 0 and the whole string comes back.
 */
const fileName = (path: string) => path.slice(path.lastIndexOf('/') + 1)

/** What the agent can't read from the tables: typed text and files, each with a preview. */
export function BusinessKnowledgeTab({ knowledge }: { knowledge: BusinessKnowledge }) {
  const { text, setText, files, fileTexts } = knowledge
  // Holds the path rather than a place in the list, so removing another file doesn't move the
  // preview. Undefined stands for the typed text.
  const [previewed, setPreviewed] = useState<string>()
  const [isReading, setIsReading] = useState(false)
  // The agent of another machine can't read this one's files.
  const canAddFiles = useTransportConnectionState()?.mode !== 'remote'
  // Removing a file doesn't reset the previewed path, so it is checked against the current list
  // here. A path that has left the list counts as no preview, and the area falls back to the typed
  // text.
  const shownFile = previewed !== undefined && files.includes(previewed) ? previewed : undefined
  // Undefined only for a file whose text isn't in the map, which is drawn as loading. A blank text
  // is a different case and gets its own notice.
  const shownText = shownFile === undefined ? text : fileTexts.get(shownFile)
  return (
    <div lang="zh-CN" className="flex h-full min-h-0 flex-col gap-2 p-3">
      {canAddFiles && (
        <div className="flex flex-wrap items-center gap-2">
          <Button variant="outline" size="sm" onClick={() => void knowledge.addFiles()}>
            <FilePlus />
            添加文件
          </Button>
          {files.length > 0 && <span className="text-xs text-muted-foreground">{files.length} 个文件</span>}
          {files.map((path) => (
            <span
              key={path}
              className={cn(
                'flex max-w-52 items-center gap-1 rounded-full bg-foreground/6 pr-1 pl-2.5 text-xs',
                path === shownFile && 'bg-accent/15',
              )}
            >
              <button
                type="button"
                title={path}
                aria-pressed={path === shownFile}
                className="truncate py-1"
                onClick={() => setPreviewed(path === shownFile ? undefined : path)}
              >
                {fileName(path)}
              </button>
              <button
                type="button"
                aria-label={`Remove ${fileName(path)}`}
                className="rounded-full p-0.5 hover:bg-foreground/10"
                onClick={() => knowledge.removeFile(path)}
              >
                <X className="size-3" />
              </button>
            </span>
          ))}
        </div>
      )}
      <div className="flex h-7 items-center justify-between text-xs">
        <span className="truncate font-medium">{shownFile ? fileName(shownFile) : '文本输入'}</span>
        {!shownFile && (
          <span className="flex gap-0.5">
            {[false, true].map((value) => (
              <Button
                key={String(value)}
                variant={isReading === value ? 'secondary' : 'ghost'}
                size="sm"
                aria-pressed={isReading === value}
                onClick={() => setIsReading(value)}
              >
                {value ? '预览' : '编辑'}
              </Button>
            ))}
          </span>
        )}
      </div>
      {shownFile || isReading ? (
        <div className="min-h-0 flex-1 overflow-y-auto rounded-md border border-border p-3 text-sm">
          {shownText === undefined ? (
            'Loading…'
          ) : shownText.trim() ? (
            <Markdown>{shownText}</Markdown>
          ) : (
            '暂无内容可预览'
          )}
        </div>
      ) : (
        <Textarea
          aria-label="业务知识"
          value={text}
          placeholder={`${canAddFiles ? FILE_HINT : TEXT_HINT}\n\n${EXAMPLE}`}
          onChange={(event) => setText(event.target.value)}
          className="min-h-0 flex-1 resize-none"
        />
      )}
    </div>
  )
}
