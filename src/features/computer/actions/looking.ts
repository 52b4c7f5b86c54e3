/*
 * Answers the actions that look at the desktop without changing it: snapshot, find, read,
 * screenshot and status. A search asks the driver first and falls back to filtering a fetched tree
 * here; both ways give the same shape, so formatting and numbering happen once, in findElements.
 * References found are merged into the session, which is what lets a later click or read name
 * them. Runs of steps and waits reuse findElements and captureScreen for the parts that doFind and
 * doScreenshot would wrap up.
 */
import { readFile } from 'node:fs/promises';
import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import { hasErrorCode } from '../../../common/errors.ts';
import { asNumber, asText, type JsonObject } from '../../../common/json.ts';
import { resolveArtifactPath, stampedName } from '../../browser/artifact-path.ts';
import type { DriverNode, Place } from '../driver/protocol.ts';
import { DesktopError, ERR } from '../errors.ts';
import { formatFoundNodes } from '../tree/format.ts';
import { normalizeRole, rawRolesFor } from '../tree/roles.ts';
import { type Action, type Desk, requireApp } from './desk.ts';
import { answer } from './envelope.ts';
import { fetchTree, nodeLimit, takeSnapshot, WALK_TIMEOUT_MS, walkOf, withRefRetry } from './snapshot.ts';

/**
 * Compared with the size of the file, before base64 adds a third: 400,000 bytes become 533,336
 * characters.
 */
const MAX_VISION_BYTES = 400_000;
/**
 * The node limit applies to the walk, before any filtering, so a search needs more than a snapshot
 * does. The default of 300 is raised to 800, while a configured 1000 stays.
 */
const MIN_SEARCHED_NODES = 800;

export const doSnapshot: Action = async (args, desk) => {
  const { text, app, window } = await takeSnapshot(args, desk);
  return answer(desk.sessions, { snapshot: text }, { app, window });
};

interface Query {
  name: string;
  role: string;
  max: number;
}

/** The answer of a search, and apart from it the lines of the matches. */
export async function findElements(args: JsonObject, desk: Desk): Promise<{ result: ToolResult; matches: string }> {
  const { sessions, t } = desk;
  const name = asText(args.text ?? args.value).trim();
  const role = normalizeRole(asText(args.role));
  if (!name && !role) return { result: fail(t('desktopTool.needFindQuery')), matches: '' };

  // A missing or zero max gives 20, and 500 is cut to 100.
  const query = { name, role, max: Math.min(asNumber(args.max) || 20, 100) };
  const { nodes, ...place } = (await searchInDriver(query, args, desk)) ?? (await searchTree(query, args, desk));
  const { text, refs } = formatFoundNodes(nodes, { refState: sessions.getRefState() });
  // Without this the numbers printed in the answer could not be resolved by the next action.
  sessions.mergeRefMap(refs);
  return { result: answer(sessions, { extra: [text || t('desktopTool.noMatches')] }, place), matches: text };
}

export const doFind: Action = async (args, desk) => (await findElements(args, desk)).result;

type Found = Place & { nodes: DriverNode[] };

/**
 * Undefined means that the driver has no search and the caller must use the tree. An empty list is
 * a real answer and causes no second search.
 */
async function searchInDriver({ name, role, max }: Query, args: JsonObject, desk: Desk): Promise<Found | undefined> {
  const walk = walkOf(args, desk);
  try {
    const params = { ...walk, name, roles: rawRolesFor(role), max };
    const { nodes, app, window } = await desk.rpc('find', params, { timeoutMs: WALK_TIMEOUT_MS });
    return Array.isArray(nodes) ? { nodes, app: app || walk.app, window } : undefined;
  } catch (error) {
    if (hasErrorCode(error, ERR.NOT_SUPPORTED)) return undefined;
    throw error;
  }
}

async function searchTree({ name, role, max }: Query, args: JsonObject, desk: Desk): Promise<Found> {
  const maxNodes = Math.max(nodeLimit(desk), MIN_SEARCHED_NODES);
  const { nodes = [], app, window } = await fetchTree(args, desk, { maxNodes });
  // The line break keeps a match from running from the end of the name into the value. An empty
  // name is contained in every text, so a search by role alone passes this test. The cut to max
  // comes after the filter, so it counts matches and not nodes.
  const matches = (node: DriverNode) =>
    (!role || normalizeRole(node.role) === role) &&
    `${asText(node.name)}\n${asText(node.value)}`.toLowerCase().includes(name.toLowerCase());
  return { nodes: nodes.filter(matches).slice(0, max), app, window };
}

export const doRead: Action = async (args, desk) => {
  if (asText(args.ref)) desk.resolveRef(asText(args.ref));
  const app = requireApp(args, desk);
  const { value, role, name } = await withRefRetry(args, desk, (h) =>
    desk.rpc('get_value', { h, app }, { timeoutMs: 30_000 }),
  );
  const text = asText(value);
  // Zero or a missing number gives 4000, and a negative one gives 1. A text of 5000 is then headed
  // "(5000 chars, truncated to 4000)", so the reader knows to ask for more.
  const limit = Math.max(1, asNumber(args.max_chars) || 4000);
  const size = `(${text.length} chars${text.length > limit ? `, truncated to ${limit}` : ''})`;
  const head = [role || 'node', name && JSON.stringify(name), size].filter(Boolean).join(' ');
  return answer(desk.sessions, { extra: [head, text.slice(0, limit) || desk.t('desktopTool.readNoText')] });
};

/** Takes a screenshot and gives its path. */
export async function captureScreen(args: JsonObject, { sessions, platform, ctx }: Desk): Promise<string> {
  if (!platform) throw new DesktopError(ERR.NOT_SUPPORTED, `screenshot not supported on ${process.platform}`);
  const path = resolveArtifactPath(ctx, sessions, asText(args.path), stampedName('shot', 'jpg'));
  const app = sessions.getTarget() || asText(args.app);
  return (await platform.captureShot(sessions, { app, path, signal: ctx.signal })).path;
}

export const doScreenshot: Action = async (args, desk) => {
  const path = await captureScreen(args, desk);
  // The picture is saved either way; showing it is a courtesy.
  const image = args.vision === true ? await readFile(path).catch(() => undefined) : undefined;
  const tooLarge = image && image.length > MAX_VISION_BYTES;
  const result = answer(desk.sessions, {
    files: [path],
    extra: [tooLarge && 'image too large for vision media; saved to disk only', desk.t('desktopTool.screenshotHint')],
  });
  // An unreadable or oversized picture still yields a successful answer with its path.
  if (!image || tooLarge) return result;
  return { ...result, media: [{ type: 'image', mimeType: 'image/jpeg', data: image.toString('base64') }] };
};

export const doStatus: Action = async (_args, { sessions }) => ok(JSON.stringify(sessions.status(), null, 2));
