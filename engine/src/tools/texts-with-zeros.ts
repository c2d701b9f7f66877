import { looksLikeBinary } from '@lumet/shared/tool-results/binary-content'
import { resolve } from 'node:path'
import { readBytes } from './read-bytes'

const START_SIZE = 8192

/**
 * A power failure leaves zeros in a log. ripgrep takes it for no text from there on, and says nothing of what stands
 * behind them. Gives such files; others have zeros at their start already.
 */
export async function findTextsWithZeros(
  searchFor: (...options: string[]) => Promise<string>,
  cwd: string,
): Promise<string[]> {
  const found = await searchFor('--files-with-matches', '--null', '--text', String.raw`--regexp=\x00`)
  const paths = found.split('\0').filter((path) => path.trim() !== '')
  const areTexts = await Promise.all(
    paths.map((path) =>
      readBytes(resolve(cwd, path), 0, START_SIZE).then(
        (start) => !looksLikeBinary(start),
        () => false,
      ),
    ),
  )
  return paths.filter((_, i) => areTexts[i])
}
