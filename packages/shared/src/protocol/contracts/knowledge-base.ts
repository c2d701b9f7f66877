import { call } from '../contract'

export const KNOWLEDGE_BASE = {
  callTavrelKbTool: call('tavrel:kb:callTool'),
  setTavrelKbSessionCitations: call('tavrel:kb:setSessionCitations'),
  getTavrelKbSessionCitations: call('tavrel:kb:getSessionCitations'),
}
