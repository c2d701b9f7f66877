/*
 * Draws the app's icons as a contact sheet, each in a large and a small size with its name below.
 * The names come from the exports and keys themselves, so a new icon appears here without a change
 * to this list.
 */
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { ConnectionIcon } from '@/components/icons/ConnectionIcon'
import * as lineIcons from '@/components/icons/line-icons'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'
import { SETTINGS_ICONS } from '@/components/icons/settings-icons'
import * as todoIcons from '@/components/icons/todo-state-icons'

/**
 * The const assertion keeps 'orvan' a literal type instead of widening it to string.
 */
const connection = { name: 'My models', providerType: 'orvan', defaultModel: 'small' } as const

/**
 * Every export of the two icon modules is rendered as a component, so a helper exported from them
 * would be drawn too.
 */
export default function Icons() {
  return (
    <TooltipProvider>
      <main className="flex flex-col gap-8 p-8">
        <div className="flex flex-wrap gap-5">
          <RozavUvorarSymbol className="size-16" />
          <ConnectionIcon connection={connection} size={20} showTooltip />
          <ConnectionIcon connection={connection} />
        </div>
        {[SETTINGS_ICONS, lineIcons, todoIcons].map((icons, index) => (
          <div key={index} className="flex flex-wrap gap-5">
            {Object.entries(icons).map(([name, Icon]) => (
              <figure key={name} className="flex w-24 flex-col items-center gap-2 text-2xs">
                <Icon className="size-9" />
                <Icon className="size-4" />
                {name}
              </figure>
            ))}
          </div>
        ))}
      </main>
    </TooltipProvider>
  )
}
