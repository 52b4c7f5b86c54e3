/*
 * Works out an app's market state from its local version and the market's record. The checks run
 * in order of precedence: a version under review hides any rejection, and a rejection hides the
 * comparison with the local version. That comparison comes last and needs a latest version.
 */
import { asList, asRecord, asText, type JsonObject } from './json.ts';
import type { MarketStatus } from './market.ts';
import { compareSemver } from './versions.ts';

/** Where an app stands in the market's review, from the market's record of it. */
export function computeStatus(localVersion: string, marketApp: JsonObject | null): MarketStatus {
  const versions = asList(marketApp?.versions)
    .map(asRecord)
    .map(({ version, status, rejectReason }) => ({ version: asText(version), status, reason: asText(rejectReason) }));
  const highest = (wanted: string) =>
    versions.filter(({ status }) => status === wanted).sort((a, b) => compareSemver(b.version, a.version))[0];

  // Once versions are listed, only approved ones count, and the record's own `latestVersion` is
  // ignored.
  const latestVersion = versions.length > 0 ? (highest('approved')?.version ?? '') : asText(marketApp?.latestVersion);
  const known = { latestVersion, localVersion, mine: Boolean(marketApp?.mine), rejectReason: '' };

  const pending = versions.find(({ status }) => status === 'submitted' || status === 'in_review');
  if (pending) return { state: 'pending', ...known, pendingVersion: pending.version };
  const rejected = highest('rejected');
  // A rejected 1.2.0 shows over an approved 1.1.0, but a rejected 1.0.0 is outdated and passed
  // over.
  if (rejected && (!latestVersion || compareSemver(rejected.version, latestVersion) > 0)) {
    return { state: 'rejected', ...known, rejectReason: rejected.reason, rejectedVersion: rejected.version };
  }
  if (!latestVersion) return { state: 'not_submitted', ...known };
  return { state: compareSemver(localVersion, latestVersion) > 0 ? 'upgradable' : 'listed', ...known };
}
