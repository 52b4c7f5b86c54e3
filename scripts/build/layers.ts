import { join } from 'node:path';

// Opening a file costs more than loading what is in it, so modules that always load together share one. They lie in
// layers: each holds what its root needs and no layer before it has, so that files import only files of earlier layers.

const LAYERS = {
  cli: 'hosts/cli/cli.entry.ts',
  kernel: 'features/knowledge/service/knowledge-service.entry.ts',
  harness: 'runtime/harness/harness.ts',
  chat: 'hosts/cli/commands/chat.ts',
  server: 'hosts/server/server.ts',
};

/** These load most of the program. All others are workers and runners, which start fast because they load little. */
const LARGE_ENTRY = /[/\\](?:cli|desktop|embed|knowledge-service|opx-worker)\.entry\.ts$/;

interface Graph {
  getModuleInfo(id: string): { importedIds: readonly string[] } | null;
}

/** Gives the name of the file for a module, or null for one that the bundler shall place. */
export function layersOf(src: string, entries: readonly string[]) {
  let names: Map<string, string | null> | undefined;
  return (id: string, graph: Graph): string | null => {
    names ??= nameModules(graph, src, entries);
    return names.get(id) ?? null;
  };
}

function nameModules(graph: Graph, src: string, entries: readonly string[]): Map<string, string | null> {
  const small = new Set(
    entries.filter((path) => !LARGE_ENTRY.test(path)).flatMap((path) => [...neededBy(graph, path)]),
  );
  // An entry runs when it is loaded, so it has to stay by itself.
  const names = new Map<string, string | null>(entries.map((path) => [path, null]));
  for (const [layer, root] of Object.entries(LAYERS)) {
    for (const id of neededBy(graph, join(src, root))) {
      const name = small.has(id) ? (layer === 'cli' ? 'base' : null) : layer;
      if (!names.has(id)) names.set(id, name);
    }
  }
  return names;
}

/** A module and all that it imports, but for what it loads later. */
function neededBy(graph: Graph, root: string): Set<string> {
  const found = new Set([root]);
  // A set's iteration goes on to what is added meanwhile.
  for (const id of found) for (const imported of graph.getModuleInfo(id)?.importedIds ?? []) found.add(imported);
  return found;
}
