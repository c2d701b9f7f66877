import { cn } from '@lumet/ui/lib/cn'
import { useState, type ReactNode } from 'react'

interface CrossfadeAvatarProps {
  src?: string | null
  alt?: string
  /** Shown until the image is there, and for good if it never comes. */
  fallback: ReactNode
  className?: string
}

export function CrossfadeAvatar({ src, alt = '', fallback, className }: CrossfadeAvatarProps) {
  const [shown, setShown] = useState<string>()
  const isShown = !!src && shown === src
  const layer = 'absolute inset-0 size-full transition-opacity duration-200'
  return (
    <span className={cn('relative inline-block shrink-0 overflow-hidden', className)}>
      <span className={cn(layer, 'grid place-items-center', isShown && 'opacity-0')}>{fallback}</span>
      {src && (
        <img
          // One that the browser has already loaded is there at once.
          ref={(image) => void (image?.complete && image.naturalWidth > 0 && setShown(src))}
          key={src}
          src={src}
          alt={alt}
          onLoad={() => setShown(src)}
          className={cn(layer, 'object-contain', !isShown && 'opacity-0')}
        />
      )}
    </span>
  )
}
