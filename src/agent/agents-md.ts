import { homedir } from 'node:os';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { fileStamp, probe, textIn } from '../platform/foundation/file-probe.ts';
import { isInside } from '../platform/security/canonical-path.ts';
import { createInstructionConsent, textDigest } from '../platform/security/instruction-consent.ts';

export const DEFAULT_AGENTS_MD_MAX_BYTES = 16_384;

/** In order of precedence: a directory contributes the first of these that it holds. */
const PROJECT_DOC_NAMES = ['AGENTS.override.md', 'AGENTS.md', 'CLAUDE.md'];
const GLOBAL_DOC_NAMES = ['AGENTS.override.md', 'AGENTS.md'];
const MAX_WALK = 32;

export interface InstructionText {
  path: string;
  text: string;
}

export interface AgentsMd {
  /** The project's instructions, from the repository root down to the workspace. */
  text: string;
  globalText: string;
  files: string[];
  /** Left out because they need the user's yes first. */
  withheld: InstructionText[];
  truncated: boolean;
  fromCache: boolean;
}

/** Finds the user's standing instructions and reads them within one byte budget, again only when they change. */
export function createAgentsMdLoader({
  homeDir = homedir(),
  ostrelHome = join(homeDir, '.ostrel', 'data'),
}: { homeDir?: string; ostrelHome?: string } = {}) {
  const consent = createInstructionConsent(ostrelHome);
  let cache: { key: string; loaded: AgentsMd } | undefined;

  function projectDirs(workspaceRoot: string): string[] {
    const gitRoot = findGitRoot(workspaceRoot, homeDir);
    return gitRoot ? dirsFromGitRootToWorkspace(gitRoot, workspaceRoot) : [resolve(workspaceRoot)];
  }

  /** The first file of a directory. One that is withheld counts as missing, or it would displace the user's own. */
  function choose(dir: string, names: readonly string[], { withheld }: AgentsMd): InstructionText | undefined {
    const mayFollow = consent.reader();
    for (let left = names; ;) {
      const path = pickAgentsMdFile(dir, left);
      if (!path) return undefined;
      const text = textIn(path)?.trim() ?? '';
      if (mayFollow(path, textDigest(text))) return { path, text };
      if (text) withheld.push({ path, text });
      left = left.slice(left.indexOf(basename(path)) + 1);
    }
  }

  /** Names are relative so that the user's home path never reaches the prompt. */
  function displayName(file: string, top: string): string {
    return isInside(file, resolve(ostrelHome)) ? basename(file) : relative(top, file).replaceAll(sep, '/');
  }

  function read(dirs: string[], budget: number): AgentsMd {
    const loaded = nothingLoaded();
    let left = budget;
    const places = [
      { dir: ostrelHome, names: GLOBAL_DOC_NAMES },
      ...dirs.map((dir) => ({ dir, names: PROJECT_DOC_NAMES })),
    ];
    for (const { dir, names } of places) {
      const { path: file = '', text: content = '' } = choose(dir, names, loaded) ?? {};
      if (!content) continue;
      const block = `## ${displayName(file, dirs[0] ?? '')}\n\n${content}`;
      const taken = sliceUtf8(block, left);
      if (taken) {
        loaded.files.push(file);
        if (names === GLOBAL_DOC_NAMES) loaded.globalText = taken;
        else loaded.text += (loaded.text && '\n\n') + taken;
      }
      if (taken !== block) return { ...loaded, truncated: true };
      left -= Buffer.byteLength(block);
    }
    return loaded;
  }

  function load({ workspaceRoot, maxBytes = 0 }: { workspaceRoot?: string; maxBytes?: number } = {}): AgentsMd {
    if (!workspaceRoot) return nothingLoaded();
    const budget = maxBytes > 0 ? Math.floor(maxBytes) : DEFAULT_AGENTS_MD_MAX_BYTES;
    const dirs = projectDirs(workspaceRoot);
    // Every name counts, chosen or not, since creating or removing one can change the choice.
    const watched = [
      ...GLOBAL_DOC_NAMES.map((name) => join(ostrelHome, name)),
      ...dirs.flatMap((dir) => PROJECT_DOC_NAMES.map((name) => join(dir, name))),
    ];
    const key = [budget, consent.stamp(), ...watched.map((file) => `${file}:${fileStamp(file)}`)].join('|');
    if (cache?.key === key) return { ...cache.loaded, fromCache: true };
    cache = { key, loaded: read(dirs, budget) };
    return cache.loaded;
  }

  return {
    load,
    projectDirs,
    /** The file of each place that has one, the global one first. None of them is read. */
    candidateFiles: (workspaceRoot: string): string[] =>
      [
        pickAgentsMdFile(ostrelHome, GLOBAL_DOC_NAMES),
        ...projectDirs(workspaceRoot).map((dir) => pickAgentsMdFile(dir)),
      ].filter((file) => file !== null),
  };
}

/** The first name that is a regular file. A link is never chosen: a cloned repository could point it at a secret. */
export function pickAgentsMdFile(dir: string, names: readonly string[] = PROJECT_DOC_NAMES): string | null {
  return names.map((name) => join(dir, name)).find((file) => probe(file, { followLinks: false })?.isFile()) ?? null;
}

/** The nearest directory that holds `.git`, looking no higher than the home directory. */
export function findGitRoot(start: string, homeDir = homedir()): string | null {
  let dir = resolve(start);
  for (let examined = 0; examined < MAX_WALK; examined++) {
    if (probe(join(dir, '.git'), { followLinks: false })) return dir;
    if (dir === resolve(homeDir) || dir === dirname(dir)) break;
    dir = dirname(dir);
  }
  return null;
}

export function dirsFromGitRootToWorkspace(gitRoot: string, workspaceRoot: string): string[] {
  const [root, workspace] = [resolve(gitRoot), resolve(workspaceRoot)];
  if (!isInside(workspace, root)) return [workspace];
  const segments = relative(root, workspace).split(sep).filter(Boolean);
  return [root, ...segments.map((_, index) => join(root, ...segments.slice(0, index + 1)))];
}

/** The longest start of `text` that takes at most `maxBytes` in UTF-8. */
export function sliceUtf8(text: string, maxBytes: number): string {
  if (maxBytes <= 0) return '';
  if (Buffer.byteLength(text) <= maxBytes) return text;
  return text.slice(0, new TextEncoder().encodeInto(text, new Uint8Array(maxBytes)).read);
}

function nothingLoaded(): AgentsMd {
  return { text: '', globalText: '', files: [], withheld: [], truncated: false, fromCache: false };
}
