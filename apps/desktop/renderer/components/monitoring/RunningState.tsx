/*
 * Shows an instance's health and node counts in one list and its descriptive data in another. The
 * status comes from the instance itself, while the node figures are worked out from the diagnosis
 * summary. Without a node list the rows per node type are left out and the overall health reads
 * "异常". Row, NodesRow and Health build on one another to give the entries the same look.
 */
import { cn } from '@lumet/ui/lib/cn'
import type { ReactNode } from 'react'
import type { CloudInstance } from '@/atoms/monitoring'
import type { CloudNode, DiagnosisSummary } from './use-diagnosis'

/**
 * Any other status, or none, counts as not up.
 */
const isUp = ({ NodeStatus }: CloudNode) => NodeStatus === 'UP'

/**
 * Four nodes with three up give "4 (健康 3, 异常 1)". When none is down the second part is dropped, as
 * in "4 (健康 4)".
 */
function countNodes(nodes: CloudNode[]): string {
  const up = nodes.filter(isUp).length
  const other = nodes.length - up
  return `${nodes.length} (健康 ${up}${other > 0 ? `, 异常 ${other}` : ''})`
}

export interface RunningStateProps {
  instance: CloudInstance
  summary: DiagnosisSummary
}

/** How an instance and its nodes are, and what it is. */
export function RunningState({ instance, summary }: RunningStateProps) {
  const { DBInstanceStatus: status } = instance
  // Just this exact status is translated and shown in green. Another one appears as received, in
  // the colour for trouble.
  const isRunning = status === 'Running'
  // Undefined means that the nodes are not known, which is kept apart from a list that is empty.
  const nodes = Array.isArray(summary.Items) ? summary.Items : undefined
  const ofType = (type: string) => nodes?.filter(({ NodeType }) => NodeType === type) ?? []
  const [masters, segments] = [ofType('master'), ofType('segment')]
  return (
    <div className="grid gap-x-8 @2xl/panel:grid-cols-2">
      <dl>
        <Row label="运行状态">
          <Health isHealthy={isRunning}>{isRunning ? '运行中' : status}</Health>
        </Row>
        <NodesRow label="实例健康状态" isHealthy={nodes?.every(isUp) ?? false} />
        {nodes && (
          <>
            <NodesRow label="协调节点健康状态" isHealthy={masters.every(isUp)} />
            <NodesRow label="计算节点健康状态" isHealthy={segments.every(isUp)} />
            <Row label="协调节点数">{countNodes(masters)}</Row>
            <Row label="计算节点数">{countNodes(segments)}</Row>
          </>
        )}
      </dl>
      <dl>
        <Row label="实例 ID">{instance.DBInstanceId}</Row>
        <Row label="引擎版本">{instance.EngineVersion}</Row>
        <Row label="实例模式">{instance.DBInstanceMode}</Row>
        <Row label="地域">{instance.RegionId || '—'}</Row>
        <Row label="实例描述">{instance.DBInstanceDescription || '—'}</Row>
      </dl>
    </div>
  )
}

/**
 * A label and its value as a dt and dd pair, so it has to stand inside a dl. Long values wrap
 * instead of pushing the label away.
 */
function Row({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex min-h-9 items-center justify-between gap-4 border-b border-border/60 py-1.5 text-sm">
      <dt className="shrink-0 text-muted-foreground">{label}</dt>
      <dd className="min-w-0 text-right wrap-anywhere">{children}</dd>
    </div>
  )
}

/**
 * Puts a yes or no about a group of nodes into words. The caller decides what counts as healthy.
 */
function NodesRow({ label, isHealthy }: { label: string; isHealthy: boolean }) {
  return (
    <Row label={label}>
      <Health isHealthy={isHealthy}>{isHealthy ? '健康' : '异常'}</Health>
    </Row>
  )
}

/**
 * The mark is hidden from screen readers because the text beside it already says how things stand.
 * Sighted users get the sign as well as the colour, so the state doesn't hang on colour alone.
 */
function Health({ isHealthy, children }: { isHealthy: boolean; children: ReactNode }) {
  return (
    <span
      className={cn(
        'inline-flex items-center gap-1.5',
        isHealthy ? 'text-success-text' : 'text-destructive-text',
      )}
    >
      <span
        aria-hidden
        className={cn(
          'grid size-4 place-items-center rounded-full text-2xs font-semibold',
          isHealthy ? 'bg-success/15' : 'bg-destructive/15',
        )}
      >
        {isHealthy ? '✓' : '!'}
      </span>
      {children}
    </span>
  )
}
