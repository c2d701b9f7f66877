/*
 * Lets the user tick databases in a dialog and turns them into the finished prompt, which goes to
 * onStart. The ticks are kept here, so they are gone once the dialog is unmounted. Starting takes
 * at least one tick.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useState } from 'react'
import { ScenarioDialog } from './ScenarioDialog'
import { composePrompt, nameDatabases, type DatabaseTemplate } from './scenarios'

export interface DatabaseChooserProps {
  template: DatabaseTemplate
  databases: string[]
  onStart: (prompt: string) => void
  onClose: () => void
}

/** Asks which databases a scenario is about. */
export function DatabaseChooser({ template, databases, onStart, onClose }: DatabaseChooserProps) {
  /** In the order in which they were ticked. */
  const [chosen, setChosen] = useState<string[]>([])
  // Comparing lengths is enough while the list stays the same, because toggle never adds a name
  // twice. An empty list doesn't count as all.
  const isAll = databases.length > 0 && chosen.length === databases.length
  // A name that is ticked again goes to the end: with a and b chosen, unticking and ticking a
  // gives b, a.
  const toggle = (name: string) =>
    setChosen(chosen.includes(name) ? chosen.filter((other) => other !== name) : [...chosen, name])
  // Gets the full list besides the chosen names. It runs only when the user starts, not on each
  // tick.
  const describe = () => template.describe({ db: nameDatabases(chosen, databases) })
  return (
    <ScenarioDialog
      template={template}
      action="开始诊断"
      canStart={chosen.length > 0}
      onStart={() => onStart(composePrompt(template.title, describe()))}
      onClose={onClose}
    >
      <div className="flex items-center justify-between">
        <span className="text-xs font-medium">选择目标数据库</span>
        <Button type="button" variant="ghost" size="sm" onClick={() => setChosen(isAll ? [] : databases)}>
          {isAll ? '取消全选' : '全选'}
        </Button>
      </div>
      <div className="-mx-2 flex max-h-64 flex-col overflow-y-auto">
        {databases.map((name) => (
          <label
            key={name}
            className="flex items-center gap-2.5 rounded-md px-2 py-1.5 hover:bg-foreground/4"
          >
            <input type="checkbox" checked={chosen.includes(name)} onChange={() => toggle(name)} />
            <span className="truncate font-mono text-xs">{name}</span>
          </label>
        ))}
      </div>
    </ScenarioDialog>
  )
}
