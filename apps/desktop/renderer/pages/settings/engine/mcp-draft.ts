/*
 * Converts MCP servers between their stored form and the text fields of a form, and checks those
 * fields. `serverToDraft` fills the form and `draftToServer` reads it back; for an edit, it
 * compares the draft with a fresh reading of the entry the form was opened with, and applies just
 * the differences to the stored server. The transport decides which fields are read and checked.
 */
import { toPlainAddress } from '@lumet/core/half-width'
import type {
  OrvanMcpServerConfig,
  OrvanMcpServerEntry,
  OrvanSettingsScope,
} from '@lumet/shared/dadud/core/engine-settings-types'
import {
  applyEdits,
  findAddressError,
  findPairsError,
  findTimeoutError,
  parseKeyValueLines,
  parseLines,
  stringifyKeyValueLines,
  stringifyLines,
} from './draft-texts'

export type McpTransport = OrvanMcpServerConfig['transport']

/** A server as the user types it. */
export interface McpDraft {
  scope: OrvanSettingsScope
  name: string
  transport: McpTransport
  commandOrUrl: string
  /**
   * One argument a line. Blank lines are dropped and each line is trimmed, so an empty argument
   * cannot be typed here.
   */
  args: string
  /** Has no field. */
  cwd: string
  env: string
  headers: string
  timeout: string
  /**
   * Written even when false, unlike the optional fields, which are left undefined when blank.
   */
  trust: boolean
  description: string
}

export function createEmptyMcpDraft(): McpDraft {
  return {
    scope: 'user',
    name: '',
    transport: 'http',
    commandOrUrl: '',
    args: '',
    cwd: '',
    env: '',
    headers: '',
    timeout: '',
    trust: false,
    description: '',
  }
}

/**
 * The key under which each transport stores `commandOrUrl`. Both directions use this table, so a
 * change from http to sse clears `httpUrl` and fills `url`.
 */
const ADDRESS_FIELDS = { stdio: 'command', http: 'httpUrl', sse: 'url' } as const

export function serverToDraft({ scope, name, server }: OrvanMcpServerEntry): McpDraft {
  return {
    scope: scope === 'workspace' ? 'workspace' : 'user',
    name,
    transport: server.transport,
    commandOrUrl: server[ADDRESS_FIELDS[server.transport]] ?? '',
    args: stringifyLines(server.args),
    cwd: server.cwd ?? '',
    env: stringifyKeyValueLines(server.env),
    headers: stringifyKeyValueLines(server.headers),
    timeout: server.timeout === undefined ? '' : String(server.timeout),
    trust: server.trust ?? false,
    description: server.description ?? '',
  }
}

/**
 * Reads without checking: a time-out that is no number would come out as NaN.
 */
function readDraft(draft: McpDraft): OrvanMcpServerConfig {
  const { transport, commandOrUrl, timeout, trust, description } = draft
  return {
    transport,
    timeout: timeout.trim() ? Number(timeout) : undefined,
    trust,
    description: description.trim() || undefined,
    ...(transport === 'stdio'
      ? {
          command: commandOrUrl.trim(),
          args: parseLines(draft.args),
          cwd: draft.cwd || undefined,
          env: parseKeyValueLines(draft.env),
        }
      : {
          [ADDRESS_FIELDS[transport]]: toPlainAddress(commandOrUrl),
          headers: parseKeyValueLines(draft.headers),
        }),
  }
}

/** `stored` is what the edited server has become since its form was opened. */
export function draftToServer(
  draft: McpDraft,
  edited?: OrvanMcpServerEntry,
  stored = edited?.server,
): OrvanMcpServerConfig {
  // When `stored` is passed as undefined, the default puts `edited.server` in its place, so an
  // edited server that can no longer be found is written from the entry the form began with. If
  // the stored `env` became KEY=new while the form still shows KEY=old untouched, both readings
  // say "old", no difference is found, and "new" stays.
  const server = readDraft(draft)
  return edited && stored ? applyEdits(stored, readDraft(serverToDraft(edited)), server) : server
}

/** The keys of what is wrong, by field. */
export function validateMcpDraft(draft: McpDraft): Partial<Record<keyof McpDraft, string>> {
  // Only the fields that `readDraft` uses for this transport are checked, so hidden text cannot
  // block saving.
  const isLocal = draft.transport === 'stdio'
  return {
    commandOrUrl: isLocal ? undefined : findAddressError(draft.commandOrUrl),
    timeout: findTimeoutError(draft.timeout),
    env: isLocal ? findPairsError(draft.env) : undefined,
    headers: isLocal ? undefined : findPairsError(draft.headers),
  }
}
