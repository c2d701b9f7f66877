/*
 * Shows a form for an access key's ID and secret, filled with the stored ID as far as there is
 * one. The stored state is read once on mounting, and the dialog opens when that read has ended,
 * well or badly. Saving and deleting both run through `change`, which locks the buttons, tells the
 * caller and asks to be closed. The dialog doesn't close by itself: the caller has to stop
 * rendering it in `onClose`.
 */
import { errorText } from '@lumet/core/error-text'
import { Button } from '@lumet/ui/controls/Button'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@lumet/ui/controls/Dialog'
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Cloud } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { toast } from 'sonner'
import { SecretInput } from './SecretInput'

export const CLOUD_CREDENTIALS_TITLE = '云访问密钥配置'

export interface CloudCredentialsDialogProps {
  onClose: () => void
  /** Called before `onClose`, when something was stored or deleted. */
  onSaved?: () => void
}

/** Edits the one access key of the warehouse's cloud. A stored secret never comes here. */
export function CloudCredentialsDialog({ onClose, onSaved }: CloudCredentialsDialogProps) {
  const [keyId, setKeyId] = useState('')
  const [secret, setSecret] = useState('')
  /** The key whose secret is stored. */
  const [storedId, setStoredId] = useState<string>()
  // Keeps the dialog shut until the read has ended, so that a late answer can't overwrite what the
  // user has begun to type.
  const [isLoaded, setIsLoaded] = useState(false)
  const [isSaving, setIsSaving] = useState(false)
  // Prefix for the ids that tie labels to inputs, distinct for each instance.
  const fields = useId()

  useEffect(() => {
    window.desktopApi
      .getCloudCredentials()
      .then((stored) => {
        // Returning here still leads to `finally`, so the dialog opens with empty fields.
        if (!stored) return
        setKeyId(stored.accessKeyId)
        // An ID stored without a secret fills the field but isn't remembered here, so saving it
        // asks for a secret.
        if (stored.hasAccessKeySecret) setStoredId(stored.accessKeyId)
      })
      // Then it opens empty, as when nothing is stored.
      .catch((error: unknown) => console.error('Failed to read the cloud access key:', error))
      .finally(() => setIsLoaded(true))
  }, [])

  // Runs a save or a deletion. If `work` fails, neither callback is called: the dialog stays open
  // with what was typed, and the error is shown in a toast. Either way the buttons are released at
  // the end.
  async function change(work: () => Promise<unknown>): Promise<void> {
    setIsSaving(true)
    try {
      await work()
      onSaved?.()
      onClose()
    } catch (error) {
      console.error('Failed to change the cloud access key:', error)
      toast.error(errorText(error))
    } finally {
      setIsSaving(false)
    }
  }

  // Blanks come along with what is copied, and are part of neither.
  const [id, typedSecret] = [keyId.trim(), secret.trim()]
  // The secret may stay empty only for the ID whose secret is stored. With 'AK1' stored, 'AK1' and
  // an empty secret can be saved, while 'AK2' needs a secret typed in.
  const canSave = !isSaving && id !== '' && (typedSecret !== '' || id === storedId)
  // Escape or a click outside is ignored while a change is running, just as the cancel button is
  // disabled then; closing would hide how the change ended.
  return (
    <Dialog open={isLoaded} onOpenChange={(open) => !open && !isSaving && onClose()}>
      <DialogContent lang="zh-CN" className="max-w-[420px]">
        <DialogTitle className="flex items-center gap-2 text-base">
          <Cloud className="size-4 text-muted-foreground" />
          {CLOUD_CREDENTIALS_TITLE}
        </DialogTitle>
        <DialogDescription>
          全局配置，对所有数据源生效。填写后，实例监控和运维数据（CPU、内存、IO 趋势和慢 SQL 记录）会通过云
          OpenAPI 获取。请在云访问管理控制台创建访问密钥，并授予数据仓库服务的只读访问策略。
        </DialogDescription>
        <form
          className="flex flex-col gap-4"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault()
            if (canSave) void change(() => window.desktopApi.setCloudCredentials(id, typedSecret, ''))
          }}
        >
          <div className="flex flex-col gap-1.5">
            <Label htmlFor={`${fields}-id`}>AccessKey ID</Label>
            <Input
              id={`${fields}-id`}
              value={keyId}
              placeholder="AK••••••••••••"
              autoComplete="off"
              onChange={(event) => setKeyId(event.target.value)}
            />
          </div>
          <div className="flex flex-col gap-1.5">
            <Label htmlFor={`${fields}-secret`}>AccessKey Secret</Label>
            <SecretInput id={`${fields}-secret`} value={secret} placeholder="••••••••" onChange={setSecret} />
          </div>
          <div className="flex items-center gap-2">
            {keyId !== '' && (
              <Button
                type="button"
                variant="ghost"
                className="text-destructive-text"
                disabled={isSaving}
                onClick={() => void change(() => window.desktopApi.deleteCloudCredentials())}
              >
                删除凭证
              </Button>
            )}
            <Button
              type="button"
              variant="secondary"
              className="ml-auto"
              disabled={isSaving}
              onClick={onClose}
            >
              取消
            </Button>
            <Button type="submit" disabled={!canSave}>
              {isSaving ? <Spinner /> : '保存'}
            </Button>
          </div>
        </form>
      </DialogContent>
    </Dialog>
  )
}
