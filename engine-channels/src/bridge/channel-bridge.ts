/** A slash command that the engine offers in a session. */
export interface AvailableCommand {
  name: string
  description: string
  altNames?: string[]
  [field: string]: unknown
}

export interface ToolCallEvent {
  sessionId: string
  toolCallId: string
  kind: string
  title: string
  status: string
  rawInput?: unknown
}

export interface PermissionOption {
  optionId: string
  name?: string
  kind?: string
}

export interface PermissionRequestEvent {
  requestId: string
  sessionId: string
  /** As the engine sent it. */
  request: {
    toolCall?: { toolCallId?: string; kind?: string; title?: string; rawInput?: unknown }
    options?: PermissionOption[]
  }
}

export interface PermissionResponse {
  outcome: { outcome: 'cancelled' } | { outcome: 'selected'; optionId: string }
}

export interface SessionUpdateEvent {
  sessionId: string
  update: Record<string, unknown>
}

/** What a bridge reports, with what its listeners are given. */
export interface BridgeEvents {
  /** The next piece of the visible answer. */
  textChunk: [sessionId: string, text: string]
  /** The output of one of the engine's slash commands; a later one replaces it. */
  slashCommandOutput: [sessionId: string, text: string]
  thoughtChunk: [sessionId: string, text: string]
  /** The answer so far was only an intermediate remark: what follows begins anew. */
  responseBoundary: [sessionId: string]
  toolCall: [event: ToolCallEvent]
  permissionRequest: [event: PermissionRequestEvent]
  /** Answered, withdrawn or out of time. */
  permissionResolved: [event: { requestId: string; outcome: PermissionResponse['outcome'] }]
  /** Every update of a session, after the events that it caused. */
  sessionUpdate: [event: SessionUpdateEvent]
  promptComplete: [event: { sessionId: string; text: string; stopReason?: string }]
  modelSwitched: [event: { sessionId: string; modelId: string }]
  modelSwitchFailed: [event: { sessionId: string; requestedModelId?: string; error: string }]
  sessionDied: [event: { sessionId: string; reason: string }]
  /** The engine's process has ended, and the bridge with it. */
  disconnected: [exitCode: number | null, signal: string | null]
  error: [error: Error]
}

export interface SessionOptions {
  approvalMode?: string
}

export interface PromptImage {
  /** In Base64. */
  data: string
  mimeType: string
}

export interface PromptOptions {
  images?: PromptImage[]
}

export type LoopToolResult = string | { text: string; isError?: boolean }

/** What a channel gives the agent to schedule prompts with. */
export interface ChannelLoopToolHandler {
  /** Whether the session is one of this channel's. */
  canHandle?(sessionId: string): boolean
  create(
    sessionId: string,
    loop: { cron: string; prompt: string; recurring?: boolean },
  ): LoopToolResult | Promise<LoopToolResult>
  list(sessionId: string): LoopToolResult | Promise<LoopToolResult>
  cancel(sessionId: string, loopId: string): LoopToolResult | Promise<LoopToolResult>
}

/** The way to the agent engine. What is optional here, not every bridge can do. */
export interface ChannelBridge {
  start(): Promise<void>
  stop(): void
  readonly isConnected: boolean
  /** `binding` stands for the wish behind the session; `discardSession` names it again. */
  newSession(cwd: string, options?: SessionOptions, binding?: object): Promise<string>
  /** Gives the id under which the session goes on. */
  loadSession(sessionId: string, cwd: string, options?: SessionOptions, binding?: object): Promise<string>
  /** Completes with the turn, and gives its answer: the text after the last boundary. */
  prompt(sessionId: string, text: string, options?: PromptOptions): Promise<string>
  cancelSession(sessionId: string): Promise<void>
  /** False when nobody waits for this answer any more. */
  respondToPermission(requestId: string, response: PermissionResponse): boolean | Promise<boolean>
  shellCommand?(
    sessionId: string,
    command: string,
    signal?: AbortSignal,
  ): Promise<{ output: string; exitCode?: number | null }>
  discardSession?(sessionId: string, binding?: object): void | Promise<void>
  registerChannelLoopToolHandler?(handler: ChannelLoopToolHandler): void
  readonly availableCommands: AvailableCommand[]
  getAvailableCommands?(sessionId: string): AvailableCommand[]
  on<Name extends keyof BridgeEvents>(name: Name, listener: (...args: BridgeEvents[Name]) => void): unknown
  off<Name extends keyof BridgeEvents>(name: Name, listener: (...args: BridgeEvents[Name]) => void): unknown
}
