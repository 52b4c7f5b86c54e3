/*
 * Remembers, in one JSON object on disk, the latest session overall and for each workspace, and
 * the directories used recently. Every write goes through `writeSessionState`, which rereads the
 * file, lays the patch over it and stamps the time. That merge is shallow, so a caller changing
 * one entry of a nested value has to pass the whole value. Nothing is kept in memory between
 * calls.
 */
import { join, resolve } from 'node:path';
import { isPlainObject } from '../../common/json.ts';
import type { RecentWorkspace } from '../../common/session-summary.ts';
import { nowIso } from '../../common/time.ts';
import { readJsonSafe, writeJson } from '../../platform/foundation/json-file.ts';
import { metaText } from './entries.ts';
import type { SessionPaths } from './files.ts';

const RECENT_WORKSPACES_MAX = 6;

/** `state.json`. Others keep their keys here too, so every write merges. */
export type SessionState = Record<string, unknown>;

/**
 * An explicit `state` path wins over `root`. With neither, reads give an empty state and writes do
 * nothing.
 */
function stateFile({ state, root }: SessionPaths): string | undefined {
  return state || (root && join(root, 'state.json'));
}

export function readSessionState(paths: SessionPaths): SessionState {
  const file = stateFile(paths);
  const stored = file && readJsonSafe(file);
  // An array or a bare value counts as empty too, so callers can spread and destructure the
  // result.
  return isPlainObject(stored) ? stored : {};
}

export function writeSessionState(paths: SessionPaths, patch: SessionState): void {
  const file = stateFile(paths);
  if (file) writeJson(file, { ...readSessionState(paths), ...patch, updatedAt: nowIso() });
}

/** Records the latest session, overall and for the workspace. */
export function saveLatestSessionId(paths: SessionPaths, id: string, workspaceRoot = ''): void {
  if (!id) return;
  const patch: SessionState = { latestSessionId: id };
  if (workspaceRoot) {
    const latest = { latestSessionId: id, updatedAt: nowIso() };
    // The other workspaces are copied in because the patch replaces `workspaces` as a whole.
    patch.workspaces = { ...workspacesOf(readSessionState(paths)), [workspaceRoot]: latest };
  }
  writeSessionState(paths, patch);
}

/** The workspace's latest session, else the latest of all; '' when none is recorded. */
export function latestSessionId(paths: SessionPaths, workspaceRoot = ''): string {
  const state = readSessionState(paths);
  return metaText(workspacesOf(state)[workspaceRoot], 'latestSessionId') || metaText(state, 'latestSessionId');
}

export function listRecentWorkspaces(paths: SessionPaths): RecentWorkspace[] {
  const { recentWorkspaces } = readSessionState(paths);
  // Entries without a path are dropped before the cut, so they take up none of the six places.
  return (Array.isArray(recentWorkspaces) ? recentWorkspaces : [])
    .map((entry: unknown) => ({ path: metaText(entry, 'path'), usedAt: metaText(entry, 'usedAt') }))
    .filter(({ path }) => path.trim())
    .slice(0, RECENT_WORKSPACES_MAX);
}

/** Moves a directory to the front of the recent workspaces. */
export function touchRecentWorkspace(paths: SessionPaths, dir: string): void {
  if (!dir.trim()) return;
  const path = resolve(dir.trim());
  // Resolved paths are compared, so `/a/b/` and `/a/b` count as one. A new directory on a full
  // list makes seven, and the last one falls off.
  const others = listRecentWorkspaces(paths).filter((entry) => resolve(entry.path) !== path);
  const recentWorkspaces = [{ path, usedAt: nowIso() }, ...others].slice(0, RECENT_WORKSPACES_MAX);
  writeSessionState(paths, { recentWorkspaces });
}

function workspacesOf({ workspaces }: SessionState): Record<string, unknown> {
  return isPlainObject(workspaces) ? workspaces : {};
}
