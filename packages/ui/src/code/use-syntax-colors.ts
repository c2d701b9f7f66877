import { useMemo, type CSSProperties } from 'react'
import { useHighlightTheme } from './highlight-theme'
import { useHighlightedCode } from './use-highlighted-code'

/** A line for each kind of part, which begins with it. */
const SQL_SAMPLE = {
  keyword: 'SELECT',
  function: 'sum(1)',
  operator: '= a',
  string: "'a'",
  number: '1',
  comment: '-- a',
}
const YAML_SAMPLE = { property: 'a: b' }

/** The colours in which code is shown, as variables such as `--code-keyword`: for editors, which find the parts by themselves. */
export function useSyntaxColors(): CSSProperties {
  const theme = useHighlightTheme()
  const [sql] = useHighlightedCode(Object.values(SQL_SAMPLE).join('\n'), 'sql', theme)
  const [yaml] = useHighlightedCode(Object.values(YAML_SAMPLE).join('\n'), 'yaml', theme)
  return useMemo(() => {
    const samples = [
      [SQL_SAMPLE, sql],
      [YAML_SAMPLE, yaml],
    ] as const
    return Object.fromEntries(
      samples.flatMap(([sample, chunk]) =>
        Object.keys(sample).map((part, line) => [`--code-${part}`, chunk?.lines[line]?.[0]?.color]),
      ),
    )
  }, [sql, yaml])
}
