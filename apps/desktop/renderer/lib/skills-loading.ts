/** Only the list of skills itself needs them before there is a connection to work with. */
export function shouldLoadWorkspaceSkills(options: {
  isSkillsNavigation: boolean
  llmConnectionCount: number
}): boolean {
  return options.isSkillsNavigation || options.llmConnectionCount > 0
}
