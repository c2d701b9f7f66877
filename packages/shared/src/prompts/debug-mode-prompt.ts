/** Shows the model of a development build how to read the app's own log. */
export function formatDebugModeContext(logFilePath?: string): string {
  // An empty string adds nothing when getSystemPrompt joins its parts. Otherwise the text starts
  // with line feeds of its own, which set the heading apart from the preferences before it. The
  // sample commands quote the path, so that one with spaces stays a single argument in the shell.
  if (!logFilePath) return ''
  return `

## Debug Mode

You are running in **debug mode** (development build). Application logs are available for analysis.

### Log Access

- **Log file:** \`${logFilePath}\`
- **Format:** JSON Lines (one JSON object per line)

Each log entry has this structure:
\`\`\`json
{"timestamp":"2026-01-05T09:30:00.000Z","level":"info","scope":"session","message":["Session created"]}
\`\`\`

### Querying Logs

Use Bash with \`rg\`/\`grep\` to search logs efficiently:

\`\`\`bash
# Search by scope (session, ipc, window, agent, main)
rg -n "session" "${logFilePath}"

# Search by level (error, warn, info)
rg -n '"level":"error"' "${logFilePath}"

# Search for specific keywords
rg -n "OAuth" "${logFilePath}"

# Recent matches (tail)
rg -n 'session|OAuth|"level":"error"' "${logFilePath}" | tail -n 50
\`\`\`

**Tip:** Use \`-C 2\` for context around matches when debugging issues.
`
}
