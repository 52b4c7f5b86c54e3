/*
 * Turns the app records found on disk into the entries that the shell receives. For each record
 * the manifest is read first, since its flags decide whether the app is listed at all; then the
 * folder is inspected for files, sizes and times, and the title is adjusted if another source has
 * the same app. The files are read anew on each call, and no state is kept between calls.
 */
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { SYSTEM_OS_IDS, type AppListEntry } from '../../../common/app-list.ts';
import { parseFrontmatter } from '../../../common/frontmatter.ts';
import { asTexts } from '../../../common/json.ts';
import { isReservedAppId } from '../../../common/market-ids.ts';
import type { AppRecord } from '../../../features/app-package/discovery.ts';
import {
  isSvgIcon,
  parseAppTags,
  parseFlag,
  parseList,
  parseWindowSize,
} from '../../../features/app-package/manifest-values.ts';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { isDesktopRuntime } from '../../../platform/foundation/process/runtime-probe.ts';
import { isInside } from '../../../platform/security/canonical-path.ts';
import type { Core } from '../core.ts';
import { pkgFingerprint } from '../http/signatures.ts';
import { appPkgStamp } from './package-files.ts';

/**
 * Values are raw text, and a key that the manifest lacks reads as undefined, hence the defaults
 * and parsers below.
 */
type Manifest = Record<string, string>;

/** The apps as the shell is told of them, by name and without the hidden ones. */
export function listApps(core: Core, records: readonly AppRecord[]): AppListEntry[] {
  const { t } = core.settings;
  return records
    .flatMap((record) => {
      const meta = manifestOf(record);
      if (parseFlag(meta.hidden) || (parseFlag(meta['exclude-desktop']) && isDesktopRuntime())) return [];
      const entry = describeApp(core, record, meta);
      // The search covers all records, including those filtered out above, so a hidden twin still
      // adds the suffix.
      const hasTwin = records.some(({ marketId, source }) => marketId === record.marketId && source !== record.source);
      if (hasTwin) entry.title += t(record.source === 'mivo' ? 'app.titleSuffixMivo' : 'app.titleSuffixLocal');
      return [entry];
    })
    .sort((a, b) => a.name.localeCompare(b.name));
}

function describeApp({ paths, settings, endpoint }: Core, record: AppRecord, meta: Manifest): AppListEntry {
  const { name, marketId, source } = record;
  const dir = resolve(record.dir);
  const { mtime, serviceMtime, bytes } = appPkgStamp(dir);
  const holds = (file: string) => probe(join(dir, file))?.isFile() === true;
  const hasLogo = holds('logo.svg');
  // Both are needed: a logo file without an SVG icon value in the manifest leaves the app with an
  // emoji and no logo address.
  const drawn = hasLogo && isSvgIcon(meta.icon);
  const usersOwn = isInside(dir, resolve(paths.apps));
  // The manifest's claim alone is not enough: the name must be a known system id, and the folder
  // must lie outside the user's own apps directory. This matters below, where a system app ignores
  // the disabled list and may claim a dock place.
  const system = parseFlag(meta.system) && SYSTEM_OS_IDS.includes(name) && !usersOwn && source === 'app';
  // `desktop: false` takes effect for system apps alone; any other app gets true. The logo address
  // carries `mtime`, so a changed front end gets a new address and a cached picture is not reused.
  return {
    name,
    marketId,
    source,
    submittable: source === 'app' && usersOwn && !isReservedAppId(marketId),
    title: meta.title || marketId,
    titleEn: meta['title-en'] ?? '',
    icon: meta.icon ?? '',
    description: meta.description ?? '',
    descriptionZh: meta['description-zh'],
    window: parseWindowSize(meta.window),
    mtime,
    installedAt: Math.round(probe(dir)?.birthtimeMs ?? 0),
    enabled: system || !asTexts(settings.config.web.disabledApps).includes(name),
    dir,
    version: meta.version ?? '',
    platforms: parseList(meta.platforms, ['vovazore']),
    minOstrel: meta['min-ostrel'] ?? '',
    category: meta.category ?? '',
    tags: parseAppTags(meta.tags),
    pkgSize: bytes,
    hasLogo,
    iconKind: drawn ? 'svg' : 'emoji',
    logoUrl: drawn ? `/api/apps/${encodeURIComponent(name)}/logo?v=${mtime}` : '',
    system,
    dock: system && parseFlag(meta.dock),
    singleton: parseFlag(meta.singleton),
    pickChat: parseFlag(meta['pick-chat']),
    desktop: !system || !meta.desktop || parseFlag(meta.desktop),
    hasService: holds('service.js'),
    cssTier: meta.css?.trim() ?? '',
    cssUtils: meta['css-utils']?.trim() ?? '',
    serviceMtime,
    pkgFp: pkgFingerprint(endpoint.accessToken, name, mtime),
  };
}

function manifestOf({ path }: AppRecord): Manifest {
  try {
    return parseFrontmatter(readFileSync(path, 'utf8')).meta;
  } catch {
    // It was readable a moment ago; the app is listed with defaults until the next scan.
    return {};
  }
}
