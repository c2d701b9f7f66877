import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { folderInJson, insideJson } from '@lumet/shared/utils/folder-in-json'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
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
  const places = transcript.records.map(({ subtype, systemPayload }) =>
    subtype === 'session_place' ? systemPayload?.workspacePath : undefined,
  )
  const left = [...new Set(places)].filter(
    (place): place is string => typeof place === 'string' && place !== present && !existsSync(place),
  )
  if (left.length === 0 || !present || !existsSync(present)) return transcript
  const path = getTranscriptPath(sessionId)
  const text = readFileSync(path, 'utf8')
  const moved = left.reduce((all, place) => all.replace(folderInJson(place), () => insideJson(present)), text)
  atomicWriteFileSync(path, moved)
  return openFileTranscript(sessionId)
}
