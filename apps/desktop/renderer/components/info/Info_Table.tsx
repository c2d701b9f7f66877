/*
 * Lays out name and value pairs as a description list. The table puts its label width into a
 * context and the rows read it there, so the names line up without the width being passed to each
 * row.
 */
import { createContext, use, type ReactNode } from 'react'

/**
 * The default serves a row outside a table and equals the default of the labelWidth prop.
 */
const LabelWidth = createContext(120)

export interface Info_TableProps {
  /** Rows. */
  children: ReactNode
  footer?: ReactNode
  /** In pixels. */
  labelWidth?: number
}

/** Facts, each with its name before it. */
export function Info_Table({ children, footer, labelWidth = 120 }: Info_TableProps) {
  return (
    <LabelWidth value={labelWidth}>
      <dl className="divide-y divide-border/60 text-sm">{children}</dl>
      {footer}
    </LabelWidth>
  )
}

export interface Info_TableRowProps {
  label: string
  value?: ReactNode
  /** Shown in place of the value. */
  children?: ReactNode
}

/**
 * Children win unless null or undefined; then the value is shown. Zero or an empty string among
 * the children still wins.
 */
function Info_TableRow({ label, value, children }: Info_TableRowProps) {
  const labelWidth = use(LabelWidth)
  return (
    <div className="flex gap-3 px-4 py-2.5">
      <dt className="shrink-0 text-muted-foreground" style={{ width: labelWidth }}>
        {label}
      </dt>
      <dd className="min-w-0 flex-1 wrap-anywhere">{children ?? value}</dd>
    </div>
  )
}

Info_Table.Row = Info_TableRow
