import { resolve } from 'node:path';
import { appSkillSearchRoots, ostrelOwnRoots } from '../../agent/skills/dirs.ts';
import { isOstrelApp, loadSkills } from '../../agent/skills/loader.ts';
import { SYSTEM_OS_IDS } from '../../common/app-list.ts';
import type { SkillsConfig } from '../../common/config.ts';
import { toMivoRuntimeId } from '../../common/market-ids.ts';
import type { SkillRecord } from '../../common/skill.ts';
import { BUNDLED_SKILLS_DIR } from '../../platform/foundation/install-tree.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { isInside } from '../../platform/security/canonical-path.ts';

/** An app on disk. `name` is its runtime id. */
export interface AppRecord extends SkillRecord {
  marketId: string;
  source: 'app' | 'mivo';
}

export function isBundledSkillDir(dir: string): boolean {
  return isInside(resolve(dir), BUNDLED_SKILLS_DIR);
}

/** The user's and the built-in apps, then those installed from the market. */
export function scanAppSkills(paths: Paths, settings: Partial<SkillsConfig>, cwd = process.cwd()): AppRecord[] {
  const ownRoots = ostrelOwnRoots(paths, cwd);
  const appsIn = (dirs: string[]) => loadSkills(dirs).filter((skill) => isOstrelApp(skill, ownRoots));
  // `skills.dirs` chooses the agent's skills; the shell needs its own apps whatever that says.
  const appScanDirs = [...new Set([...appSkillSearchRoots(paths, cwd, settings), BUNDLED_SKILLS_DIR])].filter(
    (dir) => resolve(dir) !== resolve(paths.mivos),
  );
  return [
    ...preferBundledSystemApps(appsIn(appScanDirs), ownRoots).map((skill): AppRecord => ({
      ...skill,
      marketId: skill.name,
      source: 'app',
    })),
    ...appsIn([paths.mivos]).map((skill): AppRecord => ({
      ...skill,
      name: toMivoRuntimeId(skill.name),
      marketId: skill.name,
      source: 'mivo',
    })),
  ];
}

/** A stray copy of a system app would hide what the shipped one has gained since, so the shipped one takes its place. */
export function preferBundledSystemApps(
  skills: readonly SkillRecord[],
  ownRoots: readonly string[] = [],
): readonly SkillRecord[] {
  if (!skills.some(({ name, dir }) => SYSTEM_OS_IDS.includes(name) && !isBundledSkillDir(dir))) return skills;
  const shipped = loadSkills([BUNDLED_SKILLS_DIR]).filter(
    (skill) => SYSTEM_OS_IDS.includes(skill.name) && isOstrelApp(skill, ownRoots),
  );
  const replaced = skills.map((skill) => shipped.find(({ name }) => name === skill.name) ?? skill);
  return [...new Set([...replaced, ...shipped])];
}
