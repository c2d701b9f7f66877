import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { orSayWhyNot } from '@/operations/say-why-not'

/** Asks once whether what came with a workspace's folder may act. Opening the folder anew asks again. */
export function BroughtContentDialog() {
  const { t } = useTranslation()
  const workspace = useAtomValue(windowWorkspaceAtom)
  if (workspace?.broughtContent !== 'unasked') return null
  const { id, name } = workspace
  const decide = (isUsed: boolean) =>
    void orSayWhyNot(window.desktopApi.decideOnWorkspaceContent(id, isUsed), 'common.failed')
  return (
    <ConfirmDialog
      open
      question={t('workspace.useBroughtContent', { name })}
      action={t('workspace.useIt')}
      onConfirm={() => decide(true)}
      onCancel={() => decide(false)}
    />
  )
}
