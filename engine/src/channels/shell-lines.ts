import { readRulesInForce } from '../settings/permission-rules'
import { findRule } from '../settings/rule-matching'
import { hideLoginsInOutput } from '../tools/hidden-logins'
import { runProgram } from '../tools/run-program'
import { runShellCommandTool, shellCall } from '../tools/run-shell-command'

const TIMEOUT_MS = 120_000

/** Runs a command that somebody wrote in a chat, if no rule of the user's forbids it. */
export async function runShellLine(command: string, cwd: string, signal = new AbortController().signal) {
  const { name, ruleNames } = runShellCommandTool
  const subject = { names: [name, ...ruleNames], target: command, isCommand: true, cwd }
  // Of what may be forbidden the user would be asked; here, nobody can be.
  const { deny } = readRulesInForce(cwd)
  if (findRule({ deny, ask: [], allow: [] }, subject))
    throw new Error("The user's permission rules forbid this.")
  const result = await runProgram({ ...shellCall(command, cwd), cwd, signal, timeoutMs: TIMEOUT_MS })
  if (result.isTimedOut) throw new Error(`Stopped after ${TIMEOUT_MS / 1000} seconds.`)
  return { output: hideLoginsInOutput(result.output.trimEnd(), command), exitCode: result.exitCode }
}
