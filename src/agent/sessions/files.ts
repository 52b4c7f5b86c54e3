import { join } from 'node:path';
import { namesIn } from '../../platform/foundation/file-probe.ts';
import type { Paths } from '../../platform/foundation/paths.ts';

/** The part of the data layout that the session store uses. */
export type SessionPaths = Pick<Paths, 'sessions'> & Partial<Pick<Paths, 'state' | 'root'>>;

/** Ids arrive from clients and models; one that could leave the sessions directory never names a file. */
export function isValidSessionId(id: string): boolean {
  return Boolean(id) && !/[/\\\0]|\.\./.test(id);
}

export function sessionFile(paths: SessionPaths, id: string): string {
  return join(paths.sessions, `${id}.jsonl`);
}

/** The ids of all session files. */
export function storedSessionIds(paths: SessionPaths): string[] {
  return namesEndingIn(paths.sessions, '.jsonl').map((name) => name.slice(0, -'.jsonl'.length));
}

export function namesEndingIn(dir: string, suffix: string): string[] {
  return namesIn(dir).filter((name) => name.endsWith(suffix));
}

/** Sub-agents, tasks and hooks keep sessions too, but nobody wants to be put back into one at the next start. */
export function isUnattendedChannel(channel: string): boolean {
  return /^(?:subagent|task|hook):/.test(channel);
}
