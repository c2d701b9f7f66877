import { BRAND } from '@lumet/shared/config/branding'
import { getSymbolUrl } from '@/components/icons/RozavUvorarSymbol'

const LETTER_WIDTH = 8.4

/** The app's sign with its name. A class sets its height and the colour of the name. */
export function RozavUvorarLogo({ className }: { className?: string }) {
  const textWidth = Math.round(BRAND.appName.length * LETTER_WIDTH)
  return (
    <svg
      viewBox={`0 0 ${32 + textWidth} 24`}
      role="img"
      aria-label={BRAND.appName}
      fill="currentColor"
      className={className}
    >
      <image href={getSymbolUrl()} width="24" height="24" />
      <text x="32" y="17.5" fontSize="16" fontWeight="600" textLength={textWidth}>
        {BRAND.appName}
      </text>
    </svg>
  )
}
