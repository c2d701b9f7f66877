import { BRAND } from '@lumet/shared/config/branding'

const IMAGES = import.meta.glob<string>('../../../../../resources/brands/*/{icon.svg,symbol.png}', {
  eager: true,
  query: '?url',
  import: 'default',
})

export const getSymbolUrl = () => IMAGES[`../../../../../${BRAND.assets.rendererSymbol}`]

/** The app's own sign. Its size is set by a class. */
export function RozavUvorarSymbol({ className }: { className?: string }) {
  return (
    <img src={getSymbolUrl()} alt={BRAND.appName} draggable={false} decoding="sync" className={className} />
  )
}
