/*
 * Holds the sessions, sources and skills that the entity previews show, along with their types.
 * Small builders add the kind and derive what they can, such as a timestamp from an age in minutes
 * or an icon from a source's type. Code that takes a MockEntity tells the three apart by kind.
 */
import { Globe, HardDrive, type LucideIcon } from 'lucide-react'
import type { SessionMeta } from '@/atoms/session-meta'

const MINUTE = 60_000
/**
 * Read once at load, so the sample times keep exact distances from each other and do not move on
 * later renders.
 */
const now = Date.now()

export interface MockSource {
  kind: 'source'
  id: string
  name: string
  type: 'mcp' | 'api' | 'local'
  tagline: string
  status: 'connected' | 'needs_auth' | 'failed' | 'untested'
  icon: LucideIcon
}
export interface MockSkill {
  kind: 'skill'
  id: string
  name: string
  description: string
  emoji?: string
}
export interface MockSession extends Pick<
  SessionMeta,
  'lastMessageAt' | 'hasUnread' | 'isFlagged' | 'isProcessing' | 'labels'
> {
  kind: 'session'
  id: string
  name: string
  /** The classes of its colour. */
  statusColor: string
}
export type MockEntity = MockSession | MockSource | MockSkill

/**
 * Keyed by plain string, so the compiler accepts any status. The assertion in session holds only
 * while callers keep to these three keys.
 */
const STATUS_COLORS: Record<string, string> = {
  todo: 'text-muted-foreground',
  'in-progress': 'text-info',
  done: 'text-success',
}
/**
 * The age in minutes is counted back from now: 5 gives now minus 300000 ms. more is spread last
 * and can replace any field set before it, as session-3 does with isProcessing.
 */
const session = (
  id: string,
  name: string,
  minutes: number,
  status: string,
  more: Partial<MockSession> = {},
): MockSession => ({
  kind: 'session',
  id,
  name,
  lastMessageAt: now - minutes * MINUTE,
  statusColor: STATUS_COLORS[status]!,
  isProcessing: false,
  ...more,
})

/**
 * The order matters: the mixed list takes the first two, and the multiple selection preview marks
 * the same two.
 */
export const sampleSessions = [
  session('session-1', 'Fix authentication bug in login flow', 5, 'in-progress', {
    hasUnread: true,
    isFlagged: true,
  }),
  session('session-2', 'Implement search functionality across sessions', 30, 'todo', {
    labels: ['feature', 'priority::high'],
  }),
  session('session-3', 'Review pull request #42', 60, 'done', { isProcessing: true }),
  session('session-4', 'Debug API response handling and error states', 120, 'todo'),
]

/**
 * The status comes last so that a connected source can leave it out. A local source gets the drive
 * icon, the other types the globe.
 */
const source = (
  id: string,
  name: string,
  type: MockSource['type'],
  tagline: string,
  status: MockSource['status'] = 'connected',
): MockSource => ({
  kind: 'source',
  id,
  name,
  type,
  tagline,
  status,
  icon: type === 'local' ? HardDrive : Globe,
})

export const sampleSources = [
  source('github', 'GitHub', 'mcp', 'Repositories, issues, and pull requests'),
  source('linear', 'Linear', 'api', 'Issue tracking and project management'),
  source('slack', 'Slack', 'mcp', 'Channels, messages, and search', 'needs_auth'),
  source('local-files', 'Project Files', 'local', '~/Documents/projects'),
  source('stripe', 'Stripe', 'api', 'Payments and subscriptions', 'untested'),
]

const skill = (id: string, name: string, description: string, emoji?: string): MockSkill => ({
  kind: 'skill',
  id,
  name,
  description,
  emoji,
})

export const sampleSkills = [
  skill('commit', 'Commit', 'Create well-structured git commits with conventional messages', '📝'),
  skill('review-pr', 'Review PR', 'Thorough code review with security and performance analysis', '🔍'),
  skill('refactor', 'Refactor', 'Safely restructure code while preserving behavior'),
  skill('test', 'Write Tests', 'Generate comprehensive unit and integration tests', '🧪'),
]
