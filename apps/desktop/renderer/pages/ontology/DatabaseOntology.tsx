/*
 * Leads a database through the steps to its ontology: prepare, generate the YAML files, sync them,
 * build, and then show the graph. The step isn't stored but worked out on each render from the
 * state that `useOntologyState` reads, with one exception for a generation that is running or was
 * cut short. Work that changes the database ends in `onChange`, which raises `graphKey` and so has
 * the state read again. The hooks that work report through `tell`, and the progress panel shows
 * what they told.
 */
import { useTranslation } from 'react-i18next'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { DatabaseZap, Hammer } from 'lucide-react'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { OntologyGenerateYamlModal } from '@/components/ontology/OntologyGenerateYamlModal'
import { OntologyGraph } from '@/components/ontology/OntologyGraph'
import { OntologySyncYamlPanel } from '@/components/ontology/OntologySyncYamlPanel'
import { useRunningWorkflow } from '@/components/ontology/use-running-workflow'
import { OntologyStrip, type DisplayMode } from './OntologyStrip'
import { ProgressPanel } from './ProgressPanel'
import { StepCard } from './StepCard'
import { Stepper } from './Stepper'
import { useBuild } from './use-build'
import { useCompleteness } from './use-completeness'
import { useCutGeneration } from './use-cut-generation'
import { useOntologyState, type OntologyState } from './use-ontology-state'
import { usePreparation } from './use-preparation'
import { useProgress } from './use-progress'

/**
 * Gives the number that the stepper marks as current. With 0, while loading, no step is offered.
 */
function stepOf(state: OntologyState): number {
  switch (state.state) {
    case 'loading':
      return 0
    case 'needs_yaml':
      // Generating is step 2 and syncing step 3, so files that are already there take the user
      // straight to 3.
      return state.yamlExists ? 3 : 2
    case 'needs_build':
      return 4
    case 'ok':
      return 5
    // An error lands here as well, so its message appears below the card for preparing.
    default:
      return 1
  }
}

/**
 * The negative `tabIndex` lets a script focus the section without making it a stop for the Tab
 * key. `data-step` is the mark by which `useNextStepFocus` finds it.
 */
function Step({ title, about, children }: { title: string; about: string; children: ReactNode }) {
  return (
    <section tabIndex={-1} data-step aria-label={title} className="flex min-h-0 flex-1 flex-col gap-3">
      <div>
        <h2 className="text-sm font-semibold">{title}</h2>
        <p className="text-sm text-muted-foreground">{about}</p>
      </div>
      <div className="min-h-0 flex-1">{children}</div>
    </section>
  )
}

/** The button that did one step is gone after it: the next step gets its focus. */
function useNextStepFocus(step: number, hasChanged: boolean) {
  const panel = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // When the focused button is removed, the browser gives the focus back to the body. Anything
    // else means that the user is already elsewhere, and the focus isn't taken from there.
    const isFocusFree = document.activeElement === document.body
    if (hasChanged && isFocusFree) panel.current?.querySelector<HTMLElement>('[data-step]')?.focus()
  }, [step, hasChanged])
  return panel
}

export interface DatabaseOntologyProps {
  workspaceId: string
  /**
   * With null, preparing is disabled and a note that no source is bound appears. An error of the
   * state isn't shown then.
   */
  source: TavrelDataSourceRecord | null
  database: string
  /** Each new value loads everything again. */
  refresh: number
}

/** One database on its way from an empty schema to a graph, and then the graph. Made anew for another database. */
export function DatabaseOntology({ workspaceId, source, database, refresh }: DatabaseOntologyProps) {
  const { t } = useTranslation()
  const dataSourceId = source?.id ?? ''
  // Counts the changes made from here, beside the `refresh` that comes from outside. Above zero it
  // also tells that the user has done something, without which the focus stays alone.
  const [changes, setChanges] = useState(0)
  const onChange = () => setChanges((count) => count + 1)
  // Raising either one gives a new key: a refresh of 2 and one change make 3, and the next change
  // makes 4.
  const graphKey = refresh + changes
  // `tell` is for the hooks that report. The rest is spread into `ProgressPanel` as it is, so
  // whatever else `useProgress` returns becomes a prop there.
  const { tell, ...progress } = useProgress()
  const state = useOntologyState(database, graphKey, tell.seeState)
  const { counts, check } = useCompleteness(workspaceId, dataSourceId, database)
  const building = useBuild({ workspaceId, dataSourceId, database, tell, check, onChange })
  const { isPreparing, prepare } = usePreparation({ dataSourceId, database, tell, onEnd: onChange })
  const [mode, setMode] = useState<DisplayMode>('graph')
  // Set when the graph is centred on a domain, and null again on going back. It is held here and
  // not in the graph, so it survives a switch to the YAML view, which unmounts the graph.
  const [domain, setDomain] = useState<string | null>(null)

  const isComplete = state.state === 'ok'
  // Tables are counted only for a finished ontology, and again with each new key. `check` has to
  // keep its identity between renders, or every render would count anew. A failed count is just
  // logged, as the graph can do without it.
  useEffect(() => {
    if (isComplete)
      check().catch((error: unknown) => console.warn('Failed to count the built tables:', error))
  }, [isComplete, graphKey, check])

  // Names the place of the model files for the generation, the sync and the search for a running
  // workflow. All of them have to get the same values, or a running generation wouldn't be
  // recognised as this database's.
  const folder = { workspaceId, dataSourceId, host: source?.modelFolder ?? '', database }
  const isGenerating = useRunningWorkflow('ontology-generate-yaml', folder) !== undefined
  // Holds the value of `refresh` at which a generation ended incomplete, not just the fact.
  // Failing at 2 keeps step 2 open while `refresh` is 2. With 3 the two differ, and files that
  // exist lead on to step 3.
  const [failedAt, setFailedAt] = useState<number>()
  useCutGeneration(folder, () => setFailedAt(refresh))
  // The first files are no reason to go on: who synced them would have a part of the tables only.
  const isHalfDone = state.state === 'needs_yaml' && (isGenerating || failedAt === refresh)
  const step = isHalfDone ? 2 : stepOf(state)
  // While loading there is no step to receive the focus, so the flag stays false until the new
  // state is known.
  const panel = useNextStepFocus(step, changes > 0 && state.state !== 'loading')
  // Preparing and building shut each other out: while one runs, both cards are disabled.
  const isBusy = building.isWorking || isPreparing
  const hasProgress = progress.rows.length > 0 || progress.log.length > 0 || progress.error
  return (
    <div ref={panel} className="@container/panel flex min-h-0 flex-1 flex-col gap-4 px-4 pt-1 pb-4">
      <Stepper current={step} />
      {state.state === 'loading' && (
        <p role="status" className="flex items-center gap-2 text-sm text-muted-foreground">
          <Spinner />
          {t('common.loading')}
        </p>
      )}
      {step === 1 && (
        <StepCard
          icon={DatabaseZap}
          title={t('ontology.initTitle')}
          description={t('ontology.initAbout')}
          action={t('ontology.step.init')}
          isRunning={isPreparing}
          // Preparing a database again would empty its profiles.
          isDisabled={isBusy || !source}
          onAction={prepare}
        />
      )}
      {step === 4 && (
        <StepCard
          icon={Hammer}
          title={t('ontology.buildTitle')}
          description={t('ontology.buildAbout')}
          hint={t('turnCard.acceptPlanHint')}
          action={t('ontology.step.build')}
          isRunning={building.isWorking}
          isDisabled={isBusy}
          onAction={() => void building.build()}
        />
      )}
      {!source && <p className="text-sm text-muted-foreground">{t('dataSources.notBound')}</p>}
      {source && state.state === 'error' && (
        <p role="alert" className="text-sm break-words text-destructive-text">
          {state.message || 'Error'}
        </p>
      )}
      {state.state === 'ok' && (
        <OntologyStrip
          stats={state.stats}
          completeness={counts}
          isBuilding={building.isWorking}
          onBuildRemaining={() => void building.buildRemaining()}
          mode={mode}
          onModeChange={setMode}
        />
      )}
      {hasProgress && <ProgressPanel {...progress} isBusy={isBusy} />}
      {step === 2 && (
        <Step title={t('ontology.generateTitle')} about={t('ontology.generateAbout')}>
          <OntologyGenerateYamlModal
            {...folder}
            hasFiles={state.state === 'needs_yaml' && state.yamlExists}
            onDone={(isWhole) => {
              // A whole run clears the mark, so the files now lead on to step 3. An incomplete one
              // is noted under the present `refresh` and keeps this step open, though some files
              // exist.
              setFailedAt(isWhole ? undefined : refresh)
              // Needed after an incomplete run, too: the files it did write change what the state
              // says.
              onChange()
            }}
          />
        </Step>
      )}
      {step === 3 && (
        <Step title={t('ontology.syncTitle')} about={t('ontology.syncAbout')}>
          <OntologySyncYamlPanel {...folder} sourceName={source?.name ?? ''} onDone={onChange} />
        </Step>
      )}
      {isComplete && (
        <section
          tabIndex={-1}
          data-step
          aria-label={t('ontology.step.display')}
          className={cn('-mx-4 -mb-4 min-h-0 flex-1 border-t border-border', mode === 'yaml' && 'px-4 pb-4')}
        >
          {mode === 'graph' ? (
            <OntologyGraph
              graphKey={graphKey}
              domain={domain}
              database={database}
              onRecenter={({ type, label }) => type === 'domain' && label && setDomain(label)}
              onBack={() => setDomain(null)}
            />
          ) : (
            <OntologySyncYamlPanel
              {...folder}
              sourceName={source?.name ?? ''}
              onDone={() => setMode('graph')}
            />
          )}
        </section>
      )}
    </div>
  )
}
