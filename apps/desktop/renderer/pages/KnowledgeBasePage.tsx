/*
 * Shows the selected knowledge base in two tabs, its documents and a recall test, with dialogs for
 * adding a document and deleting the base. The selected id drives useKbDocuments, whose load value
 * is handed on to the recall search and also serves as the key of the document list. One changes
 * object is shared by the list and the add dialog. Official bases can be read and searched, but
 * offer no adding or deleting here.
 */
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { useAtomValue } from 'jotai'
import { FilePlus, RefreshCw, Trash2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { selectedKbBaseIdAtom } from '@/atoms/knowledge-base'
import { AddDocumentDialog } from '@/components/knowledge/AddDocumentDialog'
import { DeleteBaseDialog } from '@/components/knowledge/DeleteBaseDialog'
import { DocumentList } from '@/components/knowledge/DocumentList'
import { LoadingLine } from '@/components/warehouse/LoadingLine'
import { RecallTest } from '@/components/knowledge/RecallTest'
import { useKbChange } from '@/components/knowledge/use-kb-change'
import { useKbDocuments } from '@/components/knowledge/use-kb-documents'
import { useRecallSearch } from '@/components/knowledge/use-recall-search'
import { SettingsSegmentedControl } from '@/components/settings/SettingsSegmentedControl'
import { HeaderMenu } from '@/components/ui/HeaderMenu'
import { EmptyPage } from '@/components/ui/EmptyPage'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { TitleDetail } from '@/components/ui/TitleDetail'
import { afterArrival } from '@/lib/focus/lost-focus'
import { isOfficial, type KbBase } from '@/lib/warehouse/kb-tools'

/**
 * The values match the union of the tab state below; `as const` keeps them from widening to
 * string.
 */
const TABS = [
  { value: 'documents', label: '文档与分段' },
  { value: 'recall', label: '召回测试' },
] as const

/** One knowledge base: what it holds, and what a question finds. */
export function KnowledgeBasePage() {
  const { t } = useTranslation()
  const baseId = useAtomValue(selectedKbBaseIdAtom)
  const { load, base, documents, error, isLoading, refresh } = useKbDocuments(baseId)
  // Held by the page and not by RecallTest, which is unmounted when the other tab is chosen; the
  // search state in this hook outlasts that.
  const search = useRecallSearch(baseId, load)
  const changes = useKbChange()
  const [tab, setTab] = useState<'documents' | 'recall'>('documents')
  // Kept from the moment a dialog opens: another base is shown when this one goes meanwhile.
  const [baseToFill, setBaseToFill] = useState<KbBase>()
  // Separate from baseToFill because closing resets just this flag. The add dialog stays mounted,
  // and keeps its base id and name while it closes.
  const [isAdding, setIsAdding] = useState(false)
  // Serves as the open flag as well: the delete dialog is mounted while a base is set, and closing
  // clears it.
  const [baseToDelete, setBaseToDelete] = useState<KbBase>()
  // Undefined without a base and false for an official one; both hide the buttons for adding and
  // deleting.
  const isOwn = base && !isOfficial(base)
  // Takes the focus when a load has removed the focused control. tabIndex -1 lets code focus the
  // element without making it a tab stop, and preventScroll keeps the view where it is.
  const page = useRef<HTMLDivElement>(null)
  // Each load draws the page anew, and may take along the control that asked for it.
  useEffect(() => afterArrival(() => page.current?.focus({ preventScroll: true })), [base?.id, isLoading])
  // Without a base, loading outranks the error and the error outranks the hint; the retry button
  // appears once a load has failed and none is running. With a base, the recall tab stays usable
  // during loading, while the documents tab shows the loading line, then the list, or the error or
  // an empty text when there are no documents. A new load value mounts the list anew and drops its
  // local state.
  return (
    <div ref={page} tabIndex={-1} className="flex h-full flex-col outline-none">
      <PanelHeader
        title="知识库"
        titleLang="zh-CN"
        badge={base && <TitleDetail>{`${base.name} · ${base.docs} 文档 / ${base.chunks} 分段`}</TitleDetail>}
        actions={<HeaderMenu route="knowledgeBase" />}
      />
      {!base ? (
        <EmptyPage>
          {isLoading ? <LoadingLine /> : (error ?? <span lang="zh-CN">在左侧选择一个知识库</span>)}
          {error !== undefined && !isLoading && (
            <Button lang="zh-CN" variant="secondary" onClick={refresh}>
              刷新
            </Button>
          )}
        </EmptyPage>
      ) : (
        <>
          <div lang="zh-CN" className="flex flex-wrap items-center gap-2 px-4 pt-1 pb-3">
            <SettingsSegmentedControl
              aria-label={t('menu.view')}
              value={tab}
              onValueChange={setTab}
              options={TABS}
              size="sm"
            />
            <p className="min-w-0 flex-1 truncate text-right text-xs text-muted-foreground">
              {base.description}
            </p>
            {isOwn && tab === 'documents' && (
              <Button
                size="sm"
                onClick={() => {
                  // Both updates land in one render, so the dialog opens with this base already
                  // set. It stays the target even if the selection moves on while the dialog is
                  // open.
                  setBaseToFill(base)
                  setIsAdding(true)
                }}
              >
                <FilePlus />
                录入文档
              </Button>
            )}
            {isOwn && (
              <Button
                variant="ghost"
                size="sm"
                className="text-destructive-text"
                onClick={() => setBaseToDelete(base)}
              >
                <Trash2 />
                删除库
              </Button>
            )}
            <IconButton icon={RefreshCw} label="刷新" disabled={isLoading} onClick={refresh} />
          </div>
          <div lang="zh-CN" className="min-h-0 flex-1 overflow-y-auto px-4 pb-4">
            {tab === 'recall' ? (
              <RecallTest base={base} search={search} />
            ) : isLoading ? (
              <LoadingLine />
            ) : documents.length > 0 ? (
              <DocumentList key={load} documents={documents} isReadOnly={!isOwn} changes={changes} />
            ) : (
              <p className="py-16 text-center text-sm text-muted-foreground">
                {error ??
                  (isOwn
                    ? '还没有文档，点击右上角「录入文档」添加。'
                    : '内置产品知识为空；客户端启动时会自动同步，请重启后重试。')}
              </p>
            )}
          </div>
        </>
      )}
      {baseToDelete && <DeleteBaseDialog base={baseToDelete} onClose={() => setBaseToDelete(undefined)} />}
      <AddDocumentDialog
        baseId={baseToFill?.id ?? ''}
        baseName={baseToFill?.name ?? ''}
        isOpen={isAdding}
        onClose={() => setIsAdding(false)}
        changes={changes}
      />
    </div>
  )
}
