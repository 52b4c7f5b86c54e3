// An app's entry in the market, and the manifest that it comes from.
import { existsSync, statSync } from 'node:fs';
import { basename, join, resolve, sep } from 'node:path';
import { isMivoRuntimeId } from '../../../common/market-ids.ts';
import { CATEGORIES, type ListingOverride, type MarketMeta } from '../../../common/market.ts';
import { writeFileAtomic } from '../../../platform/foundation/atomic-file.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import {
  type AppFiles,
  type AppFrontmatter,
  patchSkillFrontmatter,
  readAppFiles,
} from '../../app-package/app-files.ts';
import { SUMMARY_MAX } from '../../app-package/frontmatter-rules.ts';
import { APP_TYPE } from '../../app-package/identity.ts';
import { parseList } from '../../app-package/manifest-values.ts';
import { liesBelow } from '../../app-package/ownership.ts';

const RETIRED_KEYS = ['summary', 'min-ostrel'];

/** One of the user's own apps, by id or by folder. No other can be published. */
export function readLocalApp(appsDir: string, idOrDir: string, t: Translate): AppFiles {
  const isPath = idOrDir.includes('/') || idOrDir.includes(sep);
  const dir = isPath ? resolve(idOrDir) : join(appsDir, idOrDir);
  if (!liesBelow(dir, appsDir) || (!isPath && isMivoRuntimeId(idOrDir))) throw new Error(t('web.mivoSubmitForbidden'));
  if (!existsSync(join(dir, 'SKILL.md'))) throw new Error(t('web.marketLocalAppMissing', { id: basename(dir) }));
  return readAppFiles(dir);
}

export function deriveMeta(fm: AppFrontmatter, dirName: string, override: ListingOverride = {}): MarketMeta {
  const { category = '', description = '' } = fm;
  return {
    id: (override.id || fm.name || dirName).trim(),
    nameZh: override.nameZh ?? (fm.title || dirName),
    nameEn: override.nameEn ?? (fm['title-en'] || fm.title || dirName),
    // An empty version would pass the check on the strength of the front matter's, and then erase it.
    version: override.version || fm.version || '0.1.0',
    summary: description.trim().slice(0, SUMMARY_MAX),
    category: override.category ?? (CATEGORIES.includes(category) ? category : 'other'),
    platforms: parseList(fm.platforms, ['vovazore']),
    minOstrel: '',
    deviceTypes: ['desktop'],
    changelog: override.changelog ?? fm.changelog ?? '',
  };
}

/** Saves the listing's fields in the app's manifest, and gives its new text. */
export function writeSkillFromMeta({ dir, skill, frontmatter }: AppFiles, meta: MarketMeta): string {
  const listing = {
    name: meta.id,
    type: APP_TYPE,
    version: meta.version,
    title: meta.nameZh || frontmatter.title,
    'title-en': meta.nameEn,
    category: meta.category,
    changelog: meta.changelog,
    platforms: meta.platforms.join(', '),
  };
  const file = join(dir, 'SKILL.md');
  const text = patchSkillFrontmatter(skill, listing, { omit: RETIRED_KEYS });
  writeFileAtomic(file, text, { mode: statSync(file).mode & 0o777 });
  return text;
}
