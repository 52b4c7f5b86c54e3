import { existsSync } from 'node:fs';
import { sep } from 'node:path';
import { ostrelOwnRoots, resolveSkillDirs } from '../../agent/skills/dirs.ts';
import { isOstrelApp, isSkillEnabled, loadSkills } from '../../agent/skills/loader.ts';
import { SYSTEM_OS_IDS } from '../../common/app-list.ts';
import type { Config } from '../../common/config.ts';
import { createAppConsent } from '../../features/app-package/consent.ts';
import { toMivoRuntimeId } from '../../common/market-ids.ts';
import { isWholeNumber } from '../../common/numbers.ts';
import type { SkillRecord } from '../../common/skill.ts';
import { createInstructionConsent } from '../../platform/security/instruction-consent.ts';
import type { SecurityPolicy } from '../../platform/security/security-policy.ts';
import type { HarnessOptions } from './options.ts';

const DEFAULT_MAX_IN_PROMPT = 100;

/** How many skills a prompt lists at most. */
export function maxSkillsInPrompt({ maxInPrompt: max }: Config['skills']): number {
  return isWholeNumber(max, 1, 5000) ? max : DEFAULT_MAX_IN_PROMPT;
}

export type SkillShelf = ReturnType<typeof createSkillShelf>;

/** The skills and apps on disk, as one harness sees them. */
export function createSkillShelf(
  { paths, logger, skillDirsOverride }: HarnessOptions,
  getConfig: () => Config,
  security: Pick<SecurityPolicy, 'workspaceRoot'>,
) {
  const consent = createAppConsent(paths);
  const instructions = createInstructionConsent(paths.root);
  let skills: readonly SkillRecord[] = [];
  let withheld: readonly SkillRecord[] = [];
  let lastSkillsMs = 0;
  let reloadPending = true;

  const skillDirs = () => skillDirsOverride ?? resolveSkillDirs(paths, security.workspaceRoot, getConfig().skills);
  const ownRoots = () => ostrelOwnRoots(paths, security.workspaceRoot);

  function reloadSkills(): readonly SkillRecord[] {
    const started = Date.now();
    const found = loadSkills(skillDirs(), logger);
    const mayFollow = instructions.reader();
    skills = found.filter(({ path, digest }) => mayFollow(path, digest));
    withheld = found.filter((skill) => !skills.includes(skill));
    lastSkillsMs = Date.now() - started;
    reloadPending = false;
    return skills;
  }

  return {
    get skills() {
      return skills;
    },
    get lastSkillsMs() {
      return lastSkillsMs;
    },
    skillDirs,
    reloadSkills,

    /** The skills that need the user's yes before the agent hears of them. An app has an approval of its own. */
    withheldSkills(): SkillRecord[] {
      if (reloadPending) reloadSkills();
      const roots = ownRoots();
      return withheld.filter((skill) => !isOstrelApp(skill, roots) && isSkillEnabled(skill, getConfig().skills));
    },

    onTurnStart(): void {
      if (getConfig().skills.reload === 'turn') reloadPending = true;
    },

    clear(): void {
      skills = [];
    },

    /** The enabled skills that fit into a prompt, after a rescan if `skills.reload` calls for one. */
    promptSkills(): { visible: SkillRecord[]; omitted: number } {
      const settings = getConfig().skills;
      if (reloadPending || settings.reload === 'always') reloadSkills();
      const roots = ownRoots();
      const kept = skills.filter((skill) => !isOstrelApp(skill, roots) && isSkillEnabled(skill, settings));
      const visible = kept.slice(0, maxSkillsInPrompt(settings));
      return { visible, omitted: kept.length - visible.length };
    },

    /** The enabled apps, without those that make up the system. */
    loadOstrelApps(): SkillRecord[] {
      const roots = ownRoots();
      const { disabledApps } = getConfig().web;
      const runtimeId = ({ name, dir }: SkillRecord) =>
        dir.startsWith(paths.mivos + sep) ? toMivoRuntimeId(name) : name;
      return (
        loadSkills([paths.apps, ...skillDirs(), ...(existsSync(paths.mivos) ? [paths.mivos] : [])])
          .filter((app) => isOstrelApp(app, roots) && !(app.system && SYSTEM_OS_IDS.includes(app.name)))
          .filter((app) => !disabledApps.includes(runtimeId(app)))
          // What an app says of itself reads like an instruction, so it takes the user's yes to the app.
          .map((app) => (consent.coversManifest(app.dir) ? app : { ...app, title: '', description: '' }))
      );
    },
  };
}
