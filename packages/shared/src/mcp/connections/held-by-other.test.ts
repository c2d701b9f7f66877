/*
 * Feeds start-up messages to `findHeldAtStart` and checks whether each counts as a held browser, a
 * held file or neither.
 */
import { expect, test } from 'vitest'
import { findHeldAtStart } from './held-by-other'

// The undefined rows are near misses: "already been" is none of the listed phrases, and the hyphen
// in `package-lock.json` rules out its "lock".
test.each([
  ['file', 'IO Error: Could not set lock on file "/sales.db": Conflicting lock is held in node (PID 28371).'],
  ['file', 'sqlite3.OperationalError: database is locked'],
  ['file', 'Error: listen EADDRINUSE: address already in use :::8080'],
  ['file', 'IO Error: Cannot open file "C:\\sales.db": … File is already open in python.exe (PID 7)'],
  ['browser', 'Error: The browser is already running for /home/ana/profile. Use a different `userDataDir`'],
  [undefined, "SyntaxError: Identifier 'db' has already been declared"],
  [undefined, 'npm error `npm ci` needs package.json and package-lock.json to be in sync'],
  [undefined, 'Error: SHOP_API_KEY is missing'],
])('%s: %s', (held, text) => expect(findHeldAtStart(text)).toBe(held))
