import { Spinner } from '@lumet/ui/controls/Spinner'

/** In the workbench, whose texts are Chinese. */
export function LoadingLine() {
  return (
    <p lang="zh-CN" className="flex items-center gap-2 text-sm text-muted-foreground">
      <Spinner />
      加载中...
    </p>
  )
}
