import { BRAND } from '@lumet/shared/config/branding'

const IMAGES = import.meta.glob<string>('../../../../../resources/brands/*/{icon.svg,symbol.png}', {
  eager: true,
  query: '?url',
  import: 'default',
})

/** The app's own sign. Its size is set by a class. */
export function RozavUvorarSymbol({ className }: { className?: string }) {
  return (
    <img
      src={IMAGES[`../../../../../${BRAND.assets.rendererSymbol}`]}
      alt={BRAND.appName}
      draggable={false}
      className={className}
    />
  )
}
