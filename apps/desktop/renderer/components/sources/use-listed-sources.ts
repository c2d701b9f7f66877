import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { useAtomValue } from 'jotai'
import { sourcesAtom } from '@/atoms/page-cells'
import type { SourceType } from '@/navigation/navigation-types'

/** The workspace's sources, or those of one type. While none is chosen, the first one is shown. */
export function useListedSources(type: SourceType | undefined): LoadedSource[] {
  return useAtomValue(sourcesAtom).filter(({ config }) => !type || config.type === type)
}
