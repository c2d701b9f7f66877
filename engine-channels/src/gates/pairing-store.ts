import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { loadStoredJson, replaceStoredJson } from '@lumet/shared/utils/stored-json'
import { randomInt } from 'node:crypto'
import { getChannelFile } from '../files/channel-files'
import { makePrivateFolder } from '../files/private-files'
import { dirname } from 'node:path'

/** Without letters and digits that look alike. */
const SAFE_ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
const CODE_LENGTH = 8
const EXPIRY_MS = 3_600_000
const MAX_PENDING = 3

export interface PairingRequest {
  senderId: string
  senderName: string
  code: string
  createdAt: number
}

function isPairingRequest(value: unknown): value is PairingRequest {
  const { senderId, senderName, code, createdAt } = (value ?? {}) as Record<string, unknown>
  return (
    [senderId, senderName, code].every((text) => typeof text === 'string') && typeof createdAt === 'number'
  )
}

const isText = (value: unknown): value is string => typeof value === 'string'
const isPending = ({ createdAt }: PairingRequest) => Date.now() - createdAt < EXPIRY_MS

function makeCode(): string {
  return Array.from({ length: CODE_LENGTH }, () => SAFE_ALPHABET[randomInt(SAFE_ALPHABET.length)]).join('')
}

/** Who may talk to a channel because its operator said so. The operator says it in another process. */
export class PairingStore {
  private readonly requestsPath: string
  private readonly allowlistPath: string

  constructor(channelName: string) {
    this.requestsPath = getChannelFile(channelName, '-pairing.json')
    this.allowlistPath = getChannelFile(channelName, '-allowlist.json')
  }

  isApproved(senderId: string): boolean {
    return this.getAllowlist().includes(senderId)
  }

  /** The code for the operator; null when too many wait already. */
  createRequest(senderId: string, senderName: string): string | null {
    return this.locked(() => {
      const pending = this.listPending()
      const own = pending.find((request) => request.senderId === senderId)
      if (own) return own.code
      if (pending.length >= MAX_PENDING) return null
      const code = makeCode()
      const request = { senderId, senderName: senderName || senderId, code, createdAt: Date.now() }
      replaceList(this.requestsPath, [...pending, request])
      return code
    })
  }

  /** Lets the sender in who was given the code; null when nobody was, or too long ago. */
  approve(code: string): PairingRequest | null {
    return this.locked(() => {
      const requests = readList(this.requestsPath, isPairingRequest)
      const approved = requests.find((request) => request.code === code.toUpperCase() && isPending(request))
      if (!approved) return null
      // First in, then off the list: after a crash between the two the code still works.
      const allowlist = this.getAllowlist()
      if (!allowlist.includes(approved.senderId))
        replaceList(this.allowlistPath, [...allowlist, approved.senderId])
      replaceList(
        this.requestsPath,
        requests.filter((request) => request !== approved),
      )
      return approved
    })
  }

  listPending(): PairingRequest[] {
    return readList(this.requestsPath, isPairingRequest).filter(isPending)
  }

  getAllowlist(): string[] {
    return readList(this.allowlistPath, isText)
  }

  private locked<Result>(work: () => Result): Result {
    makePrivateFolder(dirname(this.requestsPath))
    return withFileLockSync(this.requestsPath, work)
  }
}

function readList<Item>(path: string, isItem: (value: unknown) => value is Item): Item[] {
  return (loadStoredJson<unknown[]>(path, Array.isArray) ?? []).filter(isItem)
}

function replaceList(path: string, list: unknown[]) {
  makePrivateFolder(dirname(path))
  replaceStoredJson(path, list, Array.isArray, { mode: 0o600 })
}
