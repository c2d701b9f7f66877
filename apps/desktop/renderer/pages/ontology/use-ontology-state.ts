/*
 * Asks for the ontology stats of a database whenever the database, the refresh number or the data
 * source signal changes. The newest answer is kept as state, and the caller is told whether it
 * differs in step from the one before.
 */
import { errorText } from '@lumet/core/error-text'
import type { OntologyStatsResult } from '@lumet/shared/protocol/contracts/ontology'
import { useAtomValue } from 'jotai'
import { useEffect, useEffectEvent, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'

export type OntologyState = OntologyStatsResult | { state: 'loading' }

/**
 * A state without `yamlExists` gives `false` here, so loading reads as "loading false".
 */
const stepOf = (state: OntologyState) => `${state.state} ${'yamlExists' in state && state.yamlExists}`

/** How far the ontology of a database has come, asked for again with each refresh. */
export function useOntologyState(
  database: string,
  refresh: number,
  onAnswer: (isNextStep: boolean) => void,
): OntologyState {
  const changes = useAtomValue(dataSourceRefreshAtom)
  const [state, setState] = useState<OntologyState>({ state: 'loading' })
  const take = useEffectEvent((next: OntologyState) => {
    // The comparison needs the old state, so it comes before `setState`.
    onAnswer(stepOf(next) !== stepOf(state))
    setState(next)
  })
  useEffect(() => {
    let isWanted = true
    window.desktopApi.getOntologyStats(database || undefined).then(
      (answer) => isWanted && take(answer),
      (error: unknown) => isWanted && take({ state: 'error', message: errorText(error) }),
    )
    return () => {
      isWanted = false
    }
  }, [database, refresh, changes])
  return state
}
