/*
 * Shows the scenarios as a grid of buttons, in the order of `SCENARIO_TEMPLATES`.
 */
import { SCENARIO_TEMPLATES, type ScenarioTemplate } from './scenarios'

/**
 * `onOpen` gets the whole template and not its id, so the receiver can tell by `fields` whether a
 * form is needed or just a choice of databases.
 */
export function ScenarioGrid({ onOpen }: { onOpen: (template: ScenarioTemplate) => void }) {
  return (
    <ul className="grid grid-cols-2 gap-2 @2xl/panel:grid-cols-4">
      {SCENARIO_TEMPLATES.map((template) => {
        const { id, title, icon: Icon } = template
        return (
          <li key={id}>
            <button
              type="button"
              onClick={() => onOpen(template)}
              className="flex w-full items-center gap-2.5 rounded-lg border border-border bg-background px-3 py-2.5 text-left text-sm transition-colors hover:bg-muted active:bg-foreground/10"
            >
              <Icon className="size-4 shrink-0 text-muted-foreground" />
              <span className="truncate">{title}</span>
            </button>
          </li>
        )
      })}
    </ul>
  )
}
