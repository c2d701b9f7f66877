import { hasRightToLeft } from './right-to-left'

/** Every second part is a word of the command, or several in quotes. */
export const splitCommand = (command: string): string[] =>
  command.split(/("[^"\n]*"|'[^'\n]*'|(?:\\.|[^\s"'\\])+)/)

/** For a chat that lays out its texts itself: with two Arabic or Hebrew names, "copy A to B" would read as "copy B to A". */
export const keepWordsInOrder = (command: string): string =>
  splitCommand(command)
    .map((part, i) => (i % 2 && hasRightToLeft(part) ? `\u2068${part}\u2069` : part))
    .join('')
