import type { AutomationMatcher, AutomationsConfig } from '@lumet/shared/automations/automations-schema'
import { resolveAutomationsConfigPath } from '@lumet/shared/automations/automations-path'
import { getWorkspaceSkillsPath } from '@lumet/shared/config/workspaces/workspace-paths'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const SKILLS = {
  'returns-check': `---
name: Returns check
description: Finds out what customers send back, and why
icon: 📦
requiredSources: [stock]
---
Count the returned orders of the last 30 days by category, and name the three products that come back most.

Then say for each whether enough pieces are in stock to replace them.
`,
  'weekly-figures': `---
name: Weekly figures
description: Sums up the shop's week in five lines
icon: 📈
---
1. Revenue of the last seven days, and how it changed.
2. The best seller.
3. The city with most orders.

Write for somebody who reads it on the phone: five short lines, no table.
`,
}

export const BEST_SELLERS: AutomationMatcher = {
  id: 'b357e1',
  name: 'Best sellers in the morning',
  cron: '0 8 * * 1-5',
  permissionMode: 'safe',
  labels: ['report'],
  actions: [{ type: 'prompt', prompt: 'Which products sell best?' }],
}

/** Written as a user would: as files of the workspace. */
export function writeSkillsAndAutomation(workspaceRoot: string): void {
  for (const [slug, text] of Object.entries(SKILLS)) {
    const folder = join(getWorkspaceSkillsPath(workspaceRoot), slug)
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'SKILL.md'), text)
  }
  const config: AutomationsConfig = { version: 2, automations: { SchedulerTick: [BEST_SELLERS] } }
  writeFileSync(resolveAutomationsConfigPath(workspaceRoot), JSON.stringify(config, null, 2))
}
