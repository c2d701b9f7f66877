import { localCall } from '../contract'

export const PET_WINDOW = {
  setPetWindowEnabled: localCall<(enabled: boolean) => Promise<void>>('window:petSetEnabled'),
  petWindowSetIgnoreMouse: localCall<(ignore: boolean) => Promise<void>>('window:petSetIgnoreMouse'),
  petFocusSession: localCall<(sessionId: string) => Promise<void>>('window:petFocusSession'),
}
