/*
 * Shows the chosen database and hands another choice to `select`; it keeps no state, so the caller
 * must pass the new name back as `selected`.
 */
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@lumet/ui/controls/Select'

interface DatabaseSelectProps {
  /**
   * Must be distinct, since a name is the key, value and label of its item at once.
   */
  names: string[]
  selected: string
  select: (name: string) => void
}

/** Chooses among the databases of a data source, in the header of a page. */
export function DatabaseSelect({ names, selected, select }: DatabaseSelectProps) {
  return (
    <Select value={selected} onValueChange={select}>
      <SelectTrigger lang="zh-CN" className="h-7 max-w-52 text-xs" aria-label="选择数据库">
        <SelectValue placeholder="选择数据库" />
      </SelectTrigger>
      <SelectContent>
        {names.map((name) => (
          <SelectItem key={name} value={name}>
            {name}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
