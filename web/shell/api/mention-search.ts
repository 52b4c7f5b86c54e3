/*
 * Builds the search behind mentions from three sources, which a shared catalog combines. Skills
 * and MCP servers come over the socket, files through the `invoke` that is passed in. Each search
 * first checks the workspace, so that files remembered for another one are dropped.
 */
import type { MentionItem } from '../../../src/common/mention.ts';
import { createMentionCatalog, flattenListDirEntries, type MentionCatalog } from '../../chat/mentions/catalog.ts';
import { request } from '../../core/socket/client.ts';
import type { invokeTool } from '../../services/agent/invoke.ts';

type DirEntries = Parameters<typeof flattenListDirEntries>[0];

/** What the composer offers after an at sign: enabled skills, connected MCP servers and the workspace's files. */
export function createOsMentionSearch(
  invoke: typeof invokeTool,
  getWorkspace: () => string | undefined = () => '.',
): MentionCatalog {
  // Never a valid workspace, as a blank one becomes `.`, so the first search always sets it.
  let root = '';

  async function files(): Promise<MentionItem[]> {
    const { data } = await invoke<{ entries?: DirEntries }>('list_dir', { path: root, depth: 2 });
    return flattenListDirEntries(data?.entries);
  }

  const catalog = createMentionCatalog({ skills, mcp, files });

  function search(...args: Parameters<MentionCatalog>): Promise<MentionItem[]> {
    const workspace = getWorkspace()?.trim() || '.';
    // Both steps must precede the catalog call, because `files` reads `root` when the catalog asks
    // for a listing.
    if (workspace !== root) catalog.invalidate('file');
    root = workspace;
    return catalog(...args);
  }
  // The wrapper keeps `invalidate`, so callers can use it like the catalog itself.
  return Object.assign(search, { invalidate: catalog.invalidate });
}

async function skills() {
  const { items } = await request('skills_list');
  return items
    .filter(({ enabled }) => enabled)
    .map(({ name, description }) => ({ kind: 'skill', id: name, label: name, hint: description }));
}

async function mcp() {
  const { servers } = await request('mcp_status');
  return servers
    .filter(({ status }) => status === 'connected')
    .map(({ name, toolCount }) => ({ kind: 'mcp', id: name, label: name, hint: String(toolCount) }));
}
