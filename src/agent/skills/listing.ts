/*
 * Turns skill records into the list that the prompt shows and into counts per directory. Both
 * group by source directory through one helper; the prompt keeps the order it was given, while the
 * counts are sorted.
 */
import { basename } from 'node:path';
import type { SkillRecord } from '../../common/skill.ts';
import { tEnglish, type Translate } from '../../platform/foundation/i18n/i18n.ts';

/** The skill list of the prompt, grouped by directory; '' when there is nothing to show. */
export function renderSkills(skills: readonly SkillRecord[], t: Translate = tEnglish, omitted = 0): string {
  // This comes before the omitted count, so an empty list never mentions omissions.
  if (skills.length === 0) return '';
  const lines = [t('skills.promptIntro')];
  for (const [sourceDir, group] of bySourceDir(skills)) {
    lines.push(t('skills.promptDir', { dir: sourceDir }));
    for (const { name, description, path, dir } of group) {
      const folder = basename(dir);
      // A skill `pdf` in the folder `folder` gets the note, since its name does not tell the
      // folder.
      const note = folder === name ? '' : t('skills.promptFolderNote', { folder });
      lines.push(t('skills.promptItem', { name, description, path }) + note);
    }
  }
  if (omitted > 0) lines.push(t('skills.promptOmitted', { count: omitted }));
  return lines.join('\n');
}

/** How many skills each directory gave, the fullest first. */
export function summarizeSkills(skills: readonly SkillRecord[]): {
  total: number;
  byDir: { dir: string; count: number }[];
} {
  // Equal counts are ordered by path, which keeps the result stable.
  const byDir = [...bySourceDir(skills)]
    .map(([dir, group]) => ({ dir, count: group.length }))
    .sort((a, b) => b.count - a.count || a.dir.localeCompare(b.dir));
  return { total: skills.length, byDir };
}

function bySourceDir(skills: readonly SkillRecord[]): Map<string, SkillRecord[]> {
  // Groups stand in the order in which their directories first appear, even if their skills are
  // not adjacent.
  return Map.groupBy(skills, ({ sourceDir }) => sourceDir);
}
