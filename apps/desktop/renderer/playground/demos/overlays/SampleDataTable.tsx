/*
 * Renders a fixed table of tools, each with a coloured pill for its permission and a short
 * description. The permission in a row also selects the colours of its pill.
 */
import { cn } from '@lumet/ui/lib/cn'

/**
 * The const assertion keeps each permission a literal type, so it can index PILLS. Tool names are
 * the row keys and must not repeat.
 */
const TOOLS = [
  ['Read', 'allowed', 'Read files from disk'],
  ['Write', 'ask', 'Write files to disk'],
  ['Edit', 'ask', 'Edit existing files'],
  ['Bash', 'ask', 'Execute shell commands'],
  ['Grep', 'allowed', 'Search file contents'],
  ['Glob', 'allowed', 'Find files by pattern'],
  ['WebFetch', 'allowed', 'Fetch URL content'],
  ['WebSearch', 'blocked', 'Search the web'],
] as const

/**
 * Needs an entry for every permission used above; a new one without colours here fails type
 * checking.
 */
const PILLS = {
  allowed: 'bg-success/10 text-success-text',
  ask: 'bg-warning/12 text-warning-text',
  blocked: 'bg-destructive/10 text-destructive-text',
}

/** What an agent may do with its tools. */
export function SampleDataTable() {
  // Padding and borders are set once on the table for all cells, so a cell names only what sets it
  // apart.
  return (
    <table className="w-full text-left text-sm [&_td]:border-t [&_td]:px-4 [&_td]:py-2.5 [&_th]:px-4 [&_th]:py-2.5 [&_th]:font-medium">
      <thead>
        <tr>
          <th>Tool</th>
          <th>Permission</th>
          <th>Description</th>
        </tr>
      </thead>
      <tbody>
        {TOOLS.map(([tool, permission, description]) => (
          <tr key={tool}>
            <td className="font-mono">{tool}</td>
            <td>
              <span className={cn('rounded-full px-2 py-0.5 text-xs font-medium', PILLS[permission])}>
                {permission}
              </span>
            </td>
            <td className="text-muted-foreground">{description}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
