/*
 * Lays out a full-height page: a header on top and, below it, either the content or one centred
 * state message. Info_Page picks the header out of its children and places it itself, so the
 * header survives loading and errors while the rest is withheld. Header, Hero and Content are
 * attached to Info_Page as its building parts.
 */
import { CHAT_LAYOUT } from '@lumet/ui/chat/chat-layout'
import { ScrollArea } from '@lumet/ui/controls/ScrollArea'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { CircleAlert } from 'lucide-react'
import { Children, isValidElement, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { PanelHeader, type PanelHeaderProps } from '@/components/ui/PanelHeader'

export interface Info_PageProps {
  /** A `Header` directly among them stays in sight whatever the page's state. */
  children: ReactNode
  loading?: boolean
  error?: string
  /**
   * The message itself is the switch: any non-empty text replaces the content.
   */
  empty?: string
}

/** The page of one thing, a source or a skill for instance. */
export function Info_Page({ children, loading, error, empty }: Info_PageProps) {
  // Flattens nested arrays, drops null and booleans, and gives the elements keys, so the filtered
  // list can be rendered directly. Fragments are not opened, so a header inside one is not found.
  const parts = Children.toArray(children)
  // Compared by component identity: a component that merely renders a Header does not match. The
  // first match is taken, and a second would stay among the content.
  const header = parts.find((part) => isValidElement(part) && part.type === Info_PageHeader)
  // Without a header it is all that names the page.
  const Empty = header ? 'p' : 'h1'
  // Loading comes before error and error before empty. While any of them holds, the content is
  // unmounted, so state inside it starts afresh afterwards.
  return (
    <div className="flex h-full flex-col">
      {header}
      {loading || error || empty ? (
        <div className="grid min-h-0 flex-1 content-center justify-items-center px-6 pb-10 text-center">
          {loading ? (
            <Spinner className="text-lg text-muted-foreground" />
          ) : error ? (
            <PageError text={error} />
          ) : (
            <Empty className="text-sm text-muted-foreground">{empty}</Empty>
          )}
        </div>
      ) : (
        parts.filter((part) => part !== header)
      )}
    </div>
  )
}

/**
 * The alert role has the failure announced when it replaces the spinner.
 */
function PageError({ text }: { text: string }) {
  const { t } = useTranslation()
  return (
    <div role="alert" className="flex flex-col items-center gap-2">
      <CircleAlert className="size-10 text-destructive" strokeWidth={1.5} />
      <p className="font-medium">{t('common.errorLoadingContent')}</p>
      <p className="max-w-md text-sm wrap-anywhere text-muted-foreground">{text}</p>
    </div>
  )
}

function Info_PageHeader(props: PanelHeaderProps) {
  return <PanelHeader {...props} />
}

interface Info_PageHeroProps {
  avatar: ReactNode
  title?: string
  tagline?: string | null
}

/**
 * With a tagline the avatar aligns to the top of the two lines; alone, the title is centred
 * against it. A cut tagline can be read whole in its native tooltip.
 */
function Info_PageHero({ avatar, title, tagline }: Info_PageHeroProps) {
  return (
    <div className={cn('flex gap-3 px-1', tagline ? 'items-start' : 'items-center')}>
      <div className="grid size-8 shrink-0 place-items-center overflow-hidden rounded-[4px] ring-1 ring-border">
        {avatar}
      </div>
      <div className="min-w-0">
        {title && <h2 className="text-lg leading-5 font-semibold wrap-anywhere">{title}</h2>}
        {tagline && (
          <p className="truncate text-sm text-muted-foreground" title={tagline}>
            {tagline}
          </p>
        )}
      </div>
    </div>
  )
}

/**
 * Used as a mask, where opaque parts show and transparent ones hide. In an area 400px high,
 * content is fully visible from 32px to 368px and fades out towards both ends.
 */
const FADING_EDGES = 'linear-gradient(transparent, #000 32px, #000 calc(100% - 32px), transparent)'

/**
 * Names a container called panel, so descendants can size themselves by the page's width and not
 * the window's.
 */
function Info_PageContent({ children }: { children: ReactNode }) {
  return (
    <ScrollArea className="@container/panel flex-1" style={{ maskImage: FADING_EDGES }}>
      <div className={cn('mx-auto flex flex-col gap-6', CHAT_LAYOUT.maxWidth, CHAT_LAYOUT.containerPadding)}>
        {children}
      </div>
    </ScrollArea>
  )
}

Info_Page.Header = Info_PageHeader
Info_Page.Hero = Info_PageHero
Info_Page.Content = Info_PageContent
