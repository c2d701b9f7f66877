/*
 * Feeds describePermission small variations of one request and compares the parts that matter to
 * each.
 */
import { EXPORT_TOOL, type PermissionRequest } from '@lumet/shared/dadud/permission-request'
import { expect, test } from 'vitest'
import { describePermission } from './describe-permission'

// The SQL row shows how the rules meet: the tool's input becomes the subject, line by line, the
// description is dropped because it merely repeats the tool's name, and that same match makes
// "always" cover the whole tool. The export tool matches its name as well, yet gets the narrower
// hint.
test.each<[Partial<PermissionRequest>, object]>([
  [
    { type: 'bash', command: 'rm a', description: 'Clean up' },
    { wants: 'permission.wantsCommand', subject: 'rm a', detail: 'Clean up' },
  ],
  [
    { type: 'bash', command: 'rm a', description: 'rm a' },
    { subject: 'rm a', detail: undefined },
  ],
  [
    { type: 'file_write', description: 'a.md', impact: 'Will modify a.md' },
    { wants: 'permission.wantsFile', subject: 'a.md', detail: undefined },
  ],
  [
    { toolName: 'query', description: 'query', toolInput: { sql: 'SELECT 1;\nDROP TABLE a', limit: 5 } },
    {
      wants: 'permission.wantsTool',
      subject: 'sql:\nSELECT 1;\nDROP TABLE a\nlimit: 5',
      detail: undefined,
      alwaysHint: 'permission.alwaysAllowToolHint',
    },
  ],
  [
    { toolName: EXPORT_TOOL, description: EXPORT_TOOL, toolInput: { file_path: '/a.csv' } },
    { alwaysHint: 'permission.alwaysAllowOtherHint' },
  ],
  [{ toolName: 'mcp__session__source_test' }, { alwaysHint: undefined }],
  [
    { command: 'ls', toolInput: { command: 'ls', then: 'rm -rf ~' } },
    { subject: 'command: ls\nthen: rm -rf ~' },
  ],
  [
    { toolName: 'other', description: 'Do it', impact: 'Much' },
    { subject: 'Much', detail: 'Do it' },
  ],
  [
    { toolName: 'ExitPlanMode', impact: '1. Be', toolInput: { plan: '1. Begin' } },
    { wants: 'permission.wantsPlan', plan: '1. Begin' },
  ],
])('%j is shown as %j', (fields, shown) => {
  // The type has no wording of its own, so rows that leave it alone reach the texts for tools in
  // general.
  const request = {
    requestId: 'r',
    toolName: 'Bash',
    description: '',
    type: 'mcp_mutation',
    ...fields,
  } as const
  // Compares just the keys that a row lists, so each can leave out what it is not about.
  expect(describePermission(request)).toMatchObject(shown)
})
