import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { folderInJson, insideJson } from '@lumet/shared/utils/folder-in-json'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { findMovedFolder } from '@lumet/shared/utils/moved-folder'
import { existsSync, readFileSync } from 'node:fs'
import { openFileTranscript, type Transcript } from './transcript'

/**
 * The session's transcript, whose words on files of its workspace lead there also when the workspace has moved, as with a
 * home folder that was restored on another computer. `present` is where the session's workspace is now.
 */
export function openPresentTranscript(
  sessionId: string,
  present = process.env.LUMET_WORKSPACE_PATH,
): Transcript {
  const transcript = openFileTranscript(sessionId)
  if (!present || !existsSync(present)) return transcript
  const moves = new Map<string, string>()
  for (const { subtype, systemPayload } of transcript.records) {
    if (subtype !== 'session_place') continue
    const { cwd, workspacePath: place } = systemPayload ?? {}
    if (typeof place !== 'string' || place === present || existsSync(place)) continue
    // Once the transcript names the present workspace, nobody can tell any more where its home was.
    if (typeof cwd === 'string') moves.set(cwd, findMovedFolder(cwd, place, present))
    moves.set(place, present)
  }
  if (moves.size === 0) return transcript
  const path = getTranscriptPath(sessionId)
  let text = readFileSync(path, 'utf8')
  for (const [left, now] of moves) text = text.replace(folderInJson(left), () => insideJson(now))
  atomicWriteFileSync(path, text)
  return openFileTranscript(sessionId)
}
