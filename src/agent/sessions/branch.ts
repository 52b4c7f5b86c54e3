import { sanitizeToolSequence } from '../../common/message/tool-sequence.ts';
import { SessionHistoryError } from './edit.ts';
import type { SessionPaths } from './files.ts';
import { Session, type SessionLogger } from './session.ts';

/**
 * Copies a live session up to `messageId` into a new, closed one and returns its id. The summary, workspace and
 * knowledge bases come along; approvals, usage, the plan and the source app do not.
 */
export function branchSessionFrom(
  paths: SessionPaths,
  logger: SessionLogger,
  source: Session,
  messageId: string,
  { channel = '', title = '' } = {},
): string {
  let end = source.messages.findIndex(({ id }) => id === messageId) + 1;
  if (end === 0) throw new SessionHistoryError('branch_message_missing', messageId);
  // An answer takes the results of its tool calls along.
  while (source.messages[end]?.role === 'tool') end++;
  const messages = sanitizeToolSequence(structuredClone(source.messages.slice(0, end)));

  const { model, workspaceRoot, workspaceOverride, knowledge, summary } = source;
  const branch = new Session({ ...paths, workspaceRoot }, logger, { model, channel: channel || source.channel });
  try {
    branch.start();
    branch.appendMeta('branch', { from: source.id, messageId });
    if (title) branch.setTitle(title);
    if (workspaceOverride) branch.setWorkspace(workspaceOverride, workspaceRoot);
    if (knowledge.length > 0) branch.setKnowledge(knowledge);
    if (summary) branch.addCompaction({ summary, replaced: 0, replace: true });
    for (const message of messages) branch.addMessage(message);
    return branch.id;
  } finally {
    branch.releaseLock();
    branch.disposePersist();
  }
}
