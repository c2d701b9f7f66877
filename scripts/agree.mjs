// Lets three windows of one server work at random, over bad lines and restarts, and says where they then differ from
// what a new window shows: node scripts/agree.mjs [seconds] [seed]
import { runWindows } from './windows/run-windows.mjs'

await runWindows('agree')
