/*
 * Asks for a new document as pasted text, a file path or a web address, and shows the fields that
 * fit the chosen origin. What is typed goes through toAddCall, which gives either an error to show
 * or the tool and arguments to send. The sending is done by the change function that the caller
 * hands in. The dialog empties and closes itself once that succeeds, unless the typed values have
 * changed in the meantime.
 */
import { Input } from '@lumet/ui/controls/Input'
import { Textarea } from '@lumet/ui/controls/Textarea'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { SettingsSegmentedControl } from '@/components/settings/SettingsSegmentedControl'
import { FormDialog } from '@/components/warehouse/FormDialog'
import { useTransportConnectionState } from '@/hooks/use-transport-connection-state'
import { describeChunks, type KbAdded } from '@/lib/warehouse/kb-tools'
import { Field } from './Field'
import { NO_DOCUMENT, toAddCall, type DocumentOrigin, type NewDocument } from './new-document'
import type { KbChanges } from './use-kb-change'

const ORIGINS = [
  { value: 'text', label: '粘贴文本' },
  { value: 'file', label: '本地文件' },
  { value: 'url', label: '网页 URL' },
] as const

/** Those of a distant server, not of the machine where the user sits. */
const ORIGINS_FAR = ORIGINS.map((each) =>
  each.value === 'file' ? { ...each, label: '服务器上的文件' } : each,
)

/**
 * Shown as a placeholder, so it is never sent.
 */
const SAMPLE = `## 活跃用户

定义：...
限制：...`

export interface AddDocumentDialogProps {
  baseId: string
  baseName: string
  isOpen: boolean
  onClose: () => void
  /**
   * Handed in rather than made here, so the submit button is also held back while another user of
   * the same object is busy.
   */
  changes: KbChanges
}

/** Keeps what was typed while it is closed. */
export function AddDocumentDialog(props: AddDocumentDialogProps) {
  const { t } = useTranslation()
  const { baseId, baseName, isOpen, onClose, changes } = props
  const [origin, setOrigin] = useState<DocumentOrigin>('text')
  // One object holds the fields of every origin, so a title or tags outlast a switch from text to
  // file.
  const [document, setDocument] = useState(NO_DOCUMENT)
  const { isBusy, change } = changes
  // As long as there is no connection state, the server counts as near.
  const isFar = useTransportConnectionState()?.mode === 'remote'
  // The add function below keeps the document of the render in which it was made. This reads the
  // one of the latest render.
  const { getNewest } = useStableCallbacks({ getNewest: () => document })

  const fieldOf = (name: keyof NewDocument) => ({
    value: document[name],
    // Builds on the latest state instead of the rendered one, so two changes before a render don't
    // undo each other.
    onChange: ({ target }: { target: { value: string } }) =>
      setDocument((typed) => ({ ...typed, [name]: target.value })),
  })
  const add = async () => {
    const call = toAddCall(baseId, origin, document)
    // Nothing has been sent yet, and the dialog stays open with its fields as they were.
    if (call.error !== undefined) return void toast.error(call.error)
    const describe = (data: KbAdded) => `已录入，切分为 ${describeChunks(data)}`
    // After a failure the text stays for another try.
    if (!(await change(call.tool, call.args, describe))) return
    // The next one may be begun by then.
    if (getNewest() !== document) return
    // The origin isn't reset: after a web address, the dialog opens for a web address again.
    setDocument(NO_DOCUMENT)
    onClose()
  }
  return (
    <FormDialog
      isOpen={isOpen}
      title={`录入文档到「${baseName}」`}
      description="内容会按标题自动切分为分段；含 AccessKey、密码等凭据的内容会被拒绝入库。"
      action="录入"
      canSubmit={!isBusy}
      onSubmit={() => void add()}
      onClose={onClose}
      className="max-w-lg"
    >
      <SettingsSegmentedControl
        aria-label={t('common.type')}
        value={origin}
        onValueChange={setOrigin}
        options={isFar ? ORIGINS_FAR : ORIGINS}
        className="self-start"
      />
      {origin === 'url' && (
        <Field label="网页地址（http/https，抓取后按标题切分；动态渲染或需登录的页面请改存本地文件）">
          <Input placeholder="https://..." {...fieldOf('url')} />
        </Field>
      )}
      {origin === 'file' && (
        <Field label={isFar ? '服务器上的文件路径' : '文件路径'}>
          <Input placeholder="/path/to/doc.md" {...fieldOf('path')} />
        </Field>
      )}
      <Field label={origin === 'text' ? '标题' : '标题（可选，默认用文件名/URL）'}>
        <Input autoFocus placeholder="业务口径手册" {...fieldOf('title')} />
      </Field>
      {origin === 'text' && (
        <Field label="内容（Markdown，按 ### 标题切分）">
          <Textarea rows={8} placeholder={SAMPLE} className="max-h-80 min-h-44" {...fieldOf('content')} />
        </Field>
      )}
      <Field label="标签（逗号分隔）">
        <Input placeholder="口径,活跃用户" {...fieldOf('tags')} />
      </Field>
      {origin === 'text' && (
        <Field label="来源（可选，用于引用与复核）">
          <Input placeholder="内部 wiki / URL" {...fieldOf('source')} />
        </Field>
      )}
    </FormDialog>
  )
}
