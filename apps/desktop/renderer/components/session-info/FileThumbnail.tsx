import { File, FileCode, FileImage, FileText, type LucideIcon } from 'lucide-react'
import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useState } from 'react'
import { getFileExtension } from './session-files'

const ICONS: [LucideIcon, string[]][] = [
  [FileText, ['md', 'markdown']],
  [FileImage, ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'ico']],
  [FileCode, ['ts', 'tsx', 'js', 'jsx', 'json', 'yaml', 'yml', 'py', 'rb', 'go', 'rs']],
]

/** What the app can make a small picture of, as far as the system helps. */
const PREVIEWABLE_EXTENSIONS = [
  ...['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'tiff', 'tif', 'ico', 'heic', 'heif'],
  ...['pdf', 'svg', 'psd', 'ai'],
]

/** What a server makes small pictures of for a page in a browser, which has no thumbnails of the system. */
const WEB_PREVIEWABLE_EXTENSIONS = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'ico']

const isWebPage = window.desktopApi?.getRuntimeEnvironment() === 'web'

function usePictureAddress(path: string, extension: string): string | undefined {
  const [preview, setPreview] = useState<string>()
  const isAsked = isWebPage && WEB_PREVIEWABLE_EXTENSIONS.includes(extension)
  useEffect(() => {
    if (!isAsked) return undefined
    let isShown = true
    window.desktopApi.readFilePreviewDataUrl(path, 64).then(
      (url) => isShown && setPreview(url),
      () => {
        // The icon stays.
      },
    )
    return () => void (isShown = false)
  }, [isAsked, path])
  if (isWebPage) return preview
  return PREVIEWABLE_EXTENSIONS.includes(extension)
    ? `thumbnail://thumb/${encodeURIComponent(path)}`
    : undefined
}

/** A file's icon, until its picture is there. It must be mounted anew for another file. */
export function FileThumbnail({ name, path }: { name: string; path: string }) {
  const [state, setState] = useState<'loading' | 'shown' | 'failed'>('loading')
  const extension = getFileExtension(name)
  const address = usePictureAddress(path, extension)
  const [Icon] = ICONS.find(([, extensions]) => extensions.includes(extension)) ?? [File]
  return (
    <span className="relative grid size-3.5 shrink-0 place-items-center">
      <Icon
        className={cn(
          'size-3.5 text-muted-foreground transition-opacity duration-200',
          state === 'shown' && 'opacity-0',
        )}
      />
      {state !== 'failed' && address && (
        <img
          alt=""
          loading="lazy"
          src={address}
          onLoad={() => setState('shown')}
          onError={() => setState('failed')}
          className={cn(
            'absolute inset-0 size-full rounded-[2px] object-cover transition-opacity duration-200',
            state === 'loading' && 'opacity-0',
          )}
        />
      )}
    </span>
  )
}
