/*
 * Reads and changes the connections in the stored config, with the default connection and the
 * default thinking level. Nothing is kept here between calls: readers ask loadStoredConfig, and
 * writers pass updateStoredConfig a callback that changes the config in place and returns false to
 * refuse. The checks stand inside that callback, so they judge the very config that is being
 * changed. A connection is found by its slug, and adding refuses one that is taken.
 */
import {
  DEFAULT_THINKING_LEVEL,
  normalizeThinkingLevel,
  type ThinkingLevel,
} from '../../dadud/thinking-level'
import { BRAND } from '../branding'
import { loadConfigDefaults } from '../config-defaults'
import type { LlmConnection, StoredConfig } from '../config-types'
import { ORVAN_CODE_CONNECTION_SLUG } from './connection-choice'
import { loadStoredConfig, updateStoredConfig } from '../global-config'

export function getLlmConnections(): LlmConnection[] {
  return loadStoredConfig()?.llmConnections ?? []
}

export function getLlmConnection(slug: string): LlmConnection | undefined {
  return getLlmConnections().find((connection) => connection.slug === slug)
}

/** Its slug. */
export function getDefaultLlmConnection(): string | undefined {
  return loadStoredConfig()?.defaultLlmConnection
}

/** False when the slug is taken. */
export function addLlmConnection(
  connection: Omit<LlmConnection, 'createdAt'> & Partial<LlmConnection>,
): boolean {
  return updateStoredConfig((config) => {
    const connections = (config.llmConnections ??= [])
    if (connections.some(({ slug }) => slug === connection.slug)) return false
    const { models: _models, serverDefault: _default, ...stored } = connection
    // `createdAt` comes after the spread, so that one given as undefined is filled in as well.
    connections.push({ ...stored, createdAt: connection.createdAt ?? Date.now() })
    // Has to follow the push: this way a connection added to an empty list becomes the default.
    ensureDefaultLlmConnection(config)
  })
}

/**
 * Null is the same as leaving a field out, except for `lastUsedAt`, where it overwrites.
 */
export type LlmConnectionUpdate = {
  [K in 'name' | 'createdAt' | 'lastUsedAt' | 'defaultModel']?: LlmConnection[K] | null
}

/** False when there is no such connection. */
export function updateLlmConnection(slug: string, update: LlmConnectionUpdate): boolean {
  return updateStoredConfig((config) => {
    const connections = config.llmConnections ?? []
    const index = connections.findIndex((connection) => connection.slug === slug)
    const old = connections[index]
    if (!old) return false
    // Built anew instead of merged: keys outside the stored form go, and the provider and
    // authentication types become the engine's.
    connections[index] = toStoredForm(slug, {
      name: update.name ?? old.name,
      createdAt: update.createdAt ?? old.createdAt,
      // Null takes the time away.
      lastUsedAt: update.lastUsedAt === undefined ? old.lastUsedAt : (update.lastUsedAt as number),
      defaultModel: update.defaultModel ?? old.defaultModel,
    })
  })
}

export function touchLlmConnection(slug: string): void {
  updateLlmConnection(slug, { lastUsedAt: Date.now() })
}

export function setDefaultLlmConnection(slug: string): boolean {
  return updateStoredConfig((config) => {
    if (!config.llmConnections?.some((connection) => connection.slug === slug)) return false
    config.defaultLlmConnection = slug
  })
}

/** True when the default named no connection and had to change. */
function ensureDefaultLlmConnection(config: StoredConfig): boolean {
  const connections = config.llmConnections ?? []
  const first = connections[0]
  if (!first || connections.some(({ slug }) => slug === config.defaultLlmConnection)) return false
  config.defaultLlmConnection = first.slug
  return true
}

/** The connection to the agent engine, which is the only one that the app uses. */
export function createOrvanCodeConnection(existing?: LlmConnection): LlmConnection {
  // Of an existing record only name, times and default model survive: slug 'older' with
  // `createdAt` 5 becomes 'orvan-code' with `createdAt` 5.
  return toStoredForm(
    ORVAN_CODE_CONNECTION_SLUG,
    existing ?? { name: BRAND.selfReferName, createdAt: Date.now() },
  )
}

/** Always with the same keys in the same order, so that two records can be compared by their text. */
function toStoredForm(
  slug: string,
  { name, createdAt, lastUsedAt, defaultModel }: Omit<LlmConnection, 'slug' | 'providerType' | 'authType'>,
): LlmConnection {
  // The last two may be undefined, which JSON.stringify leaves out, so a record read from the file
  // without them has the same text.
  return { slug, name, providerType: 'orvan', authType: 'none', createdAt, lastUsedAt, defaultModel }
}

/**
 * Takes the stored level, then the one from the config defaults, then the constant, moving on only
 * when normalizing gives nothing.
 */
export function getDefaultThinkingLevel(): ThinkingLevel {
  return (
    normalizeThinkingLevel(loadStoredConfig()?.defaultThinkingLevel) ??
    normalizeThinkingLevel(loadConfigDefaults().workspaceDefaults.thinkingLevel) ??
    DEFAULT_THINKING_LEVEL
  )
}

export function setDefaultThinkingLevel(level: ThinkingLevel): boolean {
  return updateStoredConfig((config) => {
    config.defaultThinkingLevel = level
  })
}
