import { asList, asRecord, asText } from '../../../src/common/json.ts';
import type { MentionItem } from '../../../src/common/mention.ts';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import { createMentionCatalog, flattenListDirEntries, type MentionCatalog } from '../../chat/mentions/catalog.ts';
import { wsRequest } from '../../core/socket/client.ts';
import type { invokeTool } from '../../services/agent/invoke.ts';

type DirEntries = Parameters<typeof flattenListDirEntries>[0];

/** What the composer offers after an at sign: enabled skills, connected MCP servers and the workspace's files. */
export function createOsMentionSearch(
  invoke: typeof invokeTool,
  getWorkspace: () => string | undefined = () => '.',
): MentionCatalog {
  let root = '';

  async function files(): Promise<MentionItem[] | null> {
    try {
      const { data } = await invoke<{ entries?: DirEntries }>('list_dir', { path: root, depth: 2 });
      return flattenListDirEntries(data?.entries);
    } catch {
      // The menu goes on without files, and null keeps the catalogue from remembering that.
      return null;
    }
  }

  const catalog = createMentionCatalog({ skills, mcp, files });

  function search(...args: Parameters<MentionCatalog>): Promise<MentionItem[]> {
    const workspace = getWorkspace()?.trim() || '.';
    if (workspace !== root) catalog.invalidate('file');
    root = workspace;
    return catalog(...args);
  }
  return Object.assign(search, { invalidate: catalog.invalidate });
}

async function skills() {
  const { items } = asRecord(await wsRequest({ op: WS_OPS.skillsList }));
  return asList(items)
    .map(asRecord)
    .filter(({ enabled }) => enabled !== false)
    .map(({ name, description }) => mention('skill', name, description));
}

async function mcp() {
  const { servers } = asRecord(await wsRequest({ op: WS_OPS.mcpStatus }));
  return asList(servers)
    .map(asRecord)
    .filter(({ status }) => status === 'connected')
    .map(({ name, tools, toolCount }) => mention('mcp', name, tools ?? toolCount));
}

function mention(kind: 'skill' | 'mcp', name: unknown, hint: unknown) {
  return { kind, id: asText(name), label: asText(name), hint: String(hint ?? '') };
}
