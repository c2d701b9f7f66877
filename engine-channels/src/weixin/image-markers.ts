/** What the agent writes into an answer where it wants an image to be sent. */
const MARKER = /\[IMAGE:\s*([^\]]+)\]/gi

/** Takes the markers out of an answer and gives their paths. A marker that is shown as code only is none. */
export function takeImageMarkers(answer: string): { text: string; paths: string[] } {
  const prose = answer.replace(/```[\s\S]*?```/g, '').replace(/`[^`]*`/g, '')
  const paths = [...prose.matchAll(MARKER)].map((match) => match[1]!.trim()).filter((path) => path !== '')
  const wanted = new Set(paths.map((path) => path.toLowerCase()))
  const text = answer
    .replace(MARKER, (marker, path: string) => (wanted.has(path.trim().toLowerCase()) ? '' : marker))
    .replace(/\n{3,}/g, '\n\n')
    .trim()
  return { text, paths }
}
