import { Globe } from 'lucide-react'
import { useState } from 'react'

interface PageIconProps {
  favicon: string | null
  className: string
  /** Of the picture only, not of the globe in its place. */
  imageClassName?: string
}

/** That of a web page, or a globe when there is none to be had. */
export function PageIcon({ favicon, className, imageClassName = '' }: PageIconProps) {
  const [failed, setFailed] = useState<string>()
  if (!favicon || favicon === failed) return <Globe className={className} />
  return (
    <img
      src={favicon}
      alt=""
      className={`${className} ${imageClassName}`}
      onError={() => setFailed(favicon)}
    />
  )
}
