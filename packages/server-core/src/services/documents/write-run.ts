import { writeRaised } from '@lumet/core/raised-text'

export interface RunLook {
  isRaised: boolean
  isStruck: boolean
}

/** A part of a text that looks different: without a sign, its figures would run into those beside. */
export function writeRun(text: string, { isRaised, isStruck }: RunLook): string {
  const written = isRaised ? writeRaised(text) : text
  return isStruck ? written.replace(/\S(?:.*\S)?/s, '~~$&~~') : written
}
