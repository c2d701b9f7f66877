/*
 * Puts the building blocks of the info pages on one page, filled with fixed data for an invented
 * issue tracker. The label tree feeds two tables, one for the labels and one for their automatic
 * rules, so both can be compared against the same input. The other sections cover variants and
 * edge cases: alerts in several styles, badges by colour, a table with an error in place of rows,
 * and a group without items. Nothing here loads or changes data.
 */
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { PlugZap, TriangleAlert } from 'lucide-react'
import { AutoRulesDataTable } from '@/components/info/AutoRulesDataTable'
import { Info_Alert } from '@/components/info/Info_Alert'
import { Info_Badge, Info_StatusBadge, type BadgeColor } from '@/components/info/Info_Badge'
import { Info_GroupedList } from '../parts/info/Info_GroupedList'
import { Info_Markdown } from '@/components/info/Info_Markdown'
import { Info_Page } from '@/components/info/Info_Page'
import { Info_Section } from '@/components/info/Info_Section'
import { Info_Table } from '@/components/info/Info_Table'
import { LabelsDataTable } from '@/components/info/LabelsDataTable'
import { PermissionsDataTable, type PermissionRow } from '@/components/info/PermissionsDataTable'
import { ToolsDataTable } from '@/components/info/ToolsDataTable'

/**
 * Each colour is also the React key and the text of its badge, so an entry must not appear twice.
 */
const COLORS: BadgeColor[] = ['success', 'warning', 'destructive', 'default', 'muted']

/**
 * The rows cover the forms a comment can take: a short text, null, left out, and one repeated
 * eight times to 192 characters, which tests how a long text fits. The patterns vary as well: the
 * api one is a long regular expression that matches both 'GET /repos/a/b/issues' and 'GET
 * /repos/a/b/issues/12'.
 */
const PERMISSIONS: PermissionRow[] = [
  { access: 'blocked', type: 'tool', pattern: 'delete_issue', comment: 'Never without me' },
  { access: 'allowed', type: 'mcp', pattern: 'list_.*', comment: null },
  { access: 'allowed', type: 'api', pattern: 'GET /repos/[^/]+/[^/]+/issues(/[0-9]+)?' },
  { access: 'allowed', type: 'bash', pattern: 'git log', comment: 'Reads the history only. '.repeat(8) },
]

/**
 * Three levels deep, with Bug under Ticket under Work, to show nesting. Colours come as a name, as
 * a light and dark pair, or not at all. Rules sit on a nested label and on a top-level one: for
 * the first, 'ABC-12' is captured whole and $1 gives 'ABC-12' as the value; the second has no
 * template and ignores case, so 'What if' matches too.
 */
const LABELS: LabelConfig[] = [
  {
    id: 'work',
    name: 'Work',
    color: 'accent',
    children: [
      {
        id: 'ticket',
        name: 'Ticket',
        color: 'info',
        valueType: 'string',
        autoRules: [{ pattern: '([A-Z]{2,5}-[0-9]+)', valueTemplate: '$1', description: 'Ticket numbers' }],
        children: [{ id: 'bug', name: 'Bug', color: 'destructive' }],
      },
      { id: 'due', name: 'Due', color: { light: '#0a7', dark: '#3eb' }, valueType: 'date' },
    ],
  },
  { id: 'idea', name: 'Idea', autoRules: [{ pattern: 'what if', flags: 'i' }] },
]

/** All blocks that the pages of sources, skills and automations are made of. */
export default function InfoPage() {
  // The permissions table and the guide get a maximum height, so their content can outgrow the
  // box. The guide is passed as a string expression because JSX text would fold the line breaks
  // that Markdown needs for its heading and list.
  return (
    <div className="h-dvh">
      <Info_Page>
        <Info_Page.Header title="Issue tracker" />
        <Info_Page.Content>
          <Info_Page.Hero avatar={<PlugZap />} title="Issue tracker" tagline="Issues and their comments" />
          <Info_Alert icon={<TriangleAlert />}>
            <Info_Alert.Title>This source is switched off</Info_Alert.Title>
            <Info_Alert.Description>The agent can't use it.</Info_Alert.Description>
          </Info_Alert>
          {(['error', 'info', 'success'] as const).map((variant) => (
            <Info_Alert key={variant} variant={variant} inline icon={<TriangleAlert />}>
              {variant}
            </Info_Alert>
          ))}
          <Info_Section title="Connection" description="How the app reaches it">
            <Info_Table>
              <Info_Table.Row label="URL" value="https://tracker.example.com/mcp" />
              <Info_Table.Row label="Badges">
                <span className="flex flex-wrap gap-2">
                  {COLORS.map((color) => (
                    <Info_Badge key={color} color={color} icon={<PlugZap />}>
                      {color}
                    </Info_Badge>
                  ))}
                  <Info_StatusBadge />
                </span>
              </Info_Table.Row>
            </Info_Table>
          </Info_Section>
          <Info_Section title="Labels">
            <LabelsDataTable data={LABELS} searchable fullscreen />
          </Info_Section>
          <Info_Section title="Rules">
            <AutoRulesDataTable data={LABELS} searchable fullscreen />
          </Info_Section>
          <Info_Section title="Permissions">
            <PermissionsDataTable data={PERMISSIONS} searchable fullscreen maxHeight={160} />
          </Info_Section>
          <Info_Section title="Tools">
            <ToolsDataTable
              data={[
                { name: 'list_issues', description: 'Lists all issues', permission: 'allowed' },
                { name: 'close_issue', description: '', permission: 'requires-permission' },
              ]}
            />
          </Info_Section>
          <Info_Section title="Tools that need a sign-in">
            <ToolsDataTable data={[]} error="Source requires authentication" />
          </Info_Section>
          <Info_Section title="Groups">
            <Info_GroupedList empty="Nothing">
              <Info_GroupedList.Group label="Allowed" variant="success" count={1}>
                <Info_GroupedList.Item>list_issues</Info_GroupedList.Item>
              </Info_GroupedList.Group>
              <Info_GroupedList.Group label="Ask" variant="warning">
                <Info_GroupedList.Item>close_issue</Info_GroupedList.Item>
              </Info_GroupedList.Group>
              <Info_GroupedList.Group label="Without items" />
            </Info_GroupedList>
          </Info_Section>
          <Info_Section title="Guide">
            <Info_Markdown fullscreen maxHeight={300}>
              {'## How to use it\n\nAsk for an issue by its **number**.\n\n- open issues\n- closed issues'}
            </Info_Markdown>
          </Info_Section>
        </Info_Page.Content>
      </Info_Page>
    </div>
  )
}
