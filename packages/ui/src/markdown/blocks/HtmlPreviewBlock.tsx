import { parseFileSpec } from '@lumet/core/file-spec'
import { useMemo } from 'react'
import { usePlatform } from '../../lib/platform-actions'
import { BlockFallback } from './BlockFallback'
import { BlockFrame } from './BlockFrame'
import { BlockPlaceholder } from './BlockPlaceholder'
import { useBlockFile } from './block-file'

export default function HtmlPreviewBlock({ code }: { code: string }) {
  const [item, ...others] = parseFileSpec(code).items
  const { onReadFile } = usePlatform()
  const { value, path, error } = useBlockFile(item!.src, onReadFile)
  const title = parseFileSpec(code).title ?? item!.src
  if (error) return <BlockFallback code={code} language="json" reason={error} />
  if (value === undefined) return <BlockPlaceholder />
  return (
    <>
      <BlockFrame
        title={title}
        filePath={path}
        fullscreen={<HtmlFrame html={value} title={title} className="size-full" />}
      >
        <HtmlFrame html={value} title={title} className="h-[26rem] w-full" />
      </BlockFrame>
      {others.map(({ src }) => (
        <HtmlPreviewBlock key={src} code={JSON.stringify({ src })} />
      ))}
    </>
  )
}

/** Its own styles and pictures only: the page would otherwise tell other machines what it holds. */
const POLICY = `<!doctype html><meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:">`

/** Without it, links within the page would lead to that of the app. */
const BASE = '<base href="about:srcdoc">'

/** Links lead out of the app, those within the page to their place. In the frame itself, none could be shown. */
function aimLinks(html: string): string {
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const link of page.querySelectorAll('a, area')) {
    link.setAttribute('target', link.getAttribute('href')?.startsWith('#') ? '_self' : '_blank')
  }
  return POLICY + BASE + page.documentElement.outerHTML
}

function HtmlFrame({ html, title, className }: { html: string; title: string; className: string }) {
  const page = useMemo(() => aimLinks(html), [html])
  return (
    <iframe sandbox="allow-popups" srcDoc={page} title={title} className={`block bg-white ${className}`} />
  )
}
