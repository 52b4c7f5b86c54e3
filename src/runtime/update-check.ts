import { compareVersions } from '../common/versions.ts';
import type { Translate } from '../platform/foundation/i18n/i18n.ts';
import { fetchLatestVersion, PACKAGE_NAME, pkgVersion } from '../platform/foundation/version.ts';

/** Says whether a newer version has been published. Rejects when the registry cannot be asked. */
export async function describeUpdate(t: Translate): Promise<string> {
  const version = pkgVersion();
  const latest = await fetchLatestVersion(PACKAGE_NAME);
  if (compareVersions(latest, version) > 0) return t('ostrel.updateAvailable', { latest, version });
  return t('ostrel.updateLatest', { version });
}
