/** The names that a prompt mentions with "@", each once and in lower case. They may be those of sources or skills. */
export function parsePromptReferences(prompt: string): string[] {
  const mentions = prompt.matchAll(/(?<=^|[\s(])@([A-Za-z][A-Za-z0-9-]*)/g)
  return [...new Set([...mentions].map(([, name]) => name!.toLowerCase()))]
}
