import { existsSync, readdirSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { parseFrontmatter } from '../../common/frontmatter.ts';
import type { SkillRecord } from '../../common/skill.ts';
import { fileStamp } from '../../platform/foundation/file-probe.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { isInside } from '../../platform/security/canonical-path.ts';
import { textDigest } from '../../platform/security/instruction-consent.ts';
import { isCodexArchiveDir } from './dirs.ts';

export const SKILL_FILE = 'SKILL.md';
/** An app that is being unpacked and not yet verified, or the old version that it replaces. */
const INSTALL_IN_PROGRESS = /^\.opx-|^\..+\.(?:install|backup)-[0-9a-f]{12}$/;

const FALLBACK_DESCRIPTION_CHARS = 200;

const cache = new Map<string, { stamp: string; skills: readonly SkillRecord[] }>();

/**
 * The skills of `dirs`; a name hides the same name further down the list. The prompt is rebuilt for every model
 * call, so while nothing has changed this reads no document and returns the very same list.
 */
export function loadSkills(dirs: readonly string[], logger?: Pick<Logger, 'info'> | null): readonly SkillRecord[] {
  const key = dirs.map((dir) => resolve(dir)).join('\n');
  const folders = dirs.flatMap((root) => skillFolders(root).map((folder) => ({ root, folder })));
  const stamp = folders.map(({ root, folder }) => folderStamp(join(root, folder))).join('|');
  const cached = cache.get(key);
  if (cached?.stamp === stamp) return cached.skills;

  const byName = new Map<string, SkillRecord>();
  for (const { root, folder } of folders) {
    const skill = readSkill(root, folder);
    if (skill && !byName.has(skill.name)) byName.set(skill.name, skill);
  }
  const skills = [...byName.values()];
  cache.set(key, { stamp, skills });
  logger?.info(EVENTS.skill.load, { count: skills.length });
  return skills;
}

/** The record of one folder; null when it has no readable `SKILL.md` of its own. */
export function readSkill(root: string, folder: string): SkillRecord | null {
  const dir = join(root, folder);
  const text = readOwnDocument(dir);
  if (text === undefined) return null;
  const { name, title = '', version = '', description, type = '', category = '', system } = parseFrontmatter(text).meta;
  return {
    name: name || folder,
    title,
    version,
    description: description || firstLine(text),
    type,
    category,
    system: system?.toLowerCase() === 'true',
    hasAppJs: existsSync(join(dir, 'app.js')),
    path: join(dir, SKILL_FILE),
    digest: textDigest(text),
    dir,
    sourceDir: root,
  };
}

/** An `app.js` in another tool's skill directory does not make an app unless the skill says so. */
export function isOstrelApp({ hasAppJs, type, sourceDir }: SkillRecord, ownRoots: readonly string[]): boolean {
  return hasAppJs && (type === 'ostrel-app' || ownRoots.some((root) => resolve(root) === resolve(sourceDir)));
}

/** Archived skills are off until they are named in `enabled`; all others are on until named in `disabled`. */
export function isSkillEnabled(
  { name, sourceDir }: Pick<SkillRecord, 'name' | 'sourceDir'>,
  { disabled = [], enabled = [] }: { disabled?: readonly string[]; enabled?: readonly string[] } = {},
): boolean {
  return name !== '' && !disabled.includes(name) && (enabled.includes(name) || !isCodexArchiveDir(sourceDir));
}

/** The real folders in a root; links to folders don't count. */
export function skillFolders(root: string): string[] {
  try {
    return readdirSync(root, { withFileTypes: true }).flatMap((entry) =>
      entry.isDirectory() && !INSTALL_IN_PROGRESS.test(entry.name) ? entry.name : [],
    );
  } catch {
    // Most of the directories exist only for users of some other tool.
    return [];
  }
}

function folderStamp(dir: string): string {
  return `${dir}:${fileStamp(dir)}:${fileStamp(join(dir, SKILL_FILE))}`;
}

/** The text of a skill's `SKILL.md`; nothing where there is none of its own. */
export function readOwnDocument(dir: string): string | undefined {
  try {
    const real = realpathSync.native(join(dir, SKILL_FILE));
    // The first line goes into every prompt, so a link must not be able to fetch it from a secret elsewhere.
    return isInside(real, realpathSync.native(dir)) && statSync(real).isFile() ? readFileSync(real, 'utf8') : undefined;
  } catch {
    // Not a skill.
    return undefined;
  }
}

function firstLine(text: string): string {
  const line = text.split('\n').find((candidate) => candidate.trim() && !candidate.startsWith('---')) ?? '';
  return line.replace(/^#+\s*/, '').slice(0, FALLBACK_DESCRIPTION_CHARS);
}
