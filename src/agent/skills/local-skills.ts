import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { readSkill, SKILL_FILE, skillFolders } from './loader.ts';

// The user's own skills, the only ones that the `skills` tool may change.

/** The folder for a skill's name; '' for a blank name. Different names can share one folder. */
export function safeDirName(name: string): string {
  const trimmed = name.trim();
  const folder = trimmed
    .toLowerCase()
    .replace(/[^a-z0-9._-]+/g, '-')
    .replace(/^-+|(?<!-)-+$/g, '')
    .slice(0, 80);
  if (!trimmed || !['', '.', '..'].includes(folder)) return folder;
  return `skill-${Buffer.from(trimmed).toString('hex').slice(0, 64)}`;
}

export function isSameName(a: string, b: string): boolean {
  return a.trim().toLowerCase() === b.trim().toLowerCase();
}

/** The folder of the skill that has this name or this folder name; a name that merely maps to it is not enough. */
export function findLocalSkillFolder(root: string, name: string): string | undefined {
  return [safeDirName(name), ...skillFolders(root)].find(
    (folder) =>
      folder &&
      existsSync(join(root, folder, SKILL_FILE)) &&
      (isSameName(name, folder) || isSameName(name, readSkill(root, folder)?.name ?? folder)),
  );
}

/** The text of a `SKILL.md`; content that brings its own front matter is taken as it is. */
export function skillDocument(name: string, description: string, content: string): string {
  if (content.startsWith('---')) return `${content}\n`;
  const keys = Object.entries({ name, description })
    // A line break would end the value and turn the rest into keys of its own.
    .map(([key, value]) => ({ key, value: value.trim().replace(/[\r\n]+/g, ' ') }))
    .filter(({ value }) => value)
    .map(({ key, value }) => `${key}: ${value}\n`);
  return `---\n${keys.join('')}---\n\n${content}\n`;
}
