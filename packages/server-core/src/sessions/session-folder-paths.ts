import { folderInJson, insideJson } from '@lumet/shared/utils/folder-in-json'

/** Lets all paths into one session's folder lead into another's. */
export function replaceFolder<T>(value: T, oldFolder: string, newFolder: string): T {
  const newText = insideJson(newFolder)
  return JSON.parse(JSON.stringify(value).replace(folderInJson(oldFolder), () => newText)) as T
}
