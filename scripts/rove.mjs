// Lets two windows go to and fro between two servers whose chats have the same ids, over a bad line and restarts, and says
// where they then differ from what a new window shows, and what came to the other server: node scripts/rove.mjs [seconds] [seed]
import { runWindows } from './windows/run-windows.mjs'

await runWindows('rove')
