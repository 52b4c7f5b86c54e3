/*
 * Asks the market whether it would take a version, and remembers for a while what it said of
 * archives. A preflight looks the id up in the catalogue to choose between create and upgrade,
 * posts the listing, and stores the archive offer found in the answer. Both methods share that
 * store: one fills it, the other reads it and sends a new preflight only when no unexpired entry
 * is left.
 */
import { asRecord, asText, type JsonObject } from '../../../common/json.ts';
import type { MarketMeta, PublishMode } from '../../../common/market.ts';
import { isWholeNumber } from '../../../common/numbers.ts';
import { ARCHIVE_KIND, toNumber } from '../archive/format.ts';
import { unwrapApiData } from '../service/answers.ts';
import type { MarketService } from '../service/api.ts';
import type { Catalogue } from '../service/catalogue.ts';

const MARKET_UPLOAD_PART_BYTES = 8 * 1024 ** 2;
const MARKET_UPLOAD_MAX_PART_BYTES = 64 * 1024 ** 2;
const MARKET_UPLOAD_FEATURE_TTL_MS = 300_000;
const MARKET_UPLOAD_NULL_FEATURE_TTL_MS = 30_000;

/** The market takes archives, in parts of this size. */
export interface MarketUploadFeature {
  partSize: number;
}

export interface Preflights {
  /** Asks whether the market would take this version under this id. */
  remotePreflight(
    meta: MarketMeta,
    publishProvider?: string,
    signal?: AbortSignal,
  ): Promise<{ mode: PublishMode; preflight: JsonObject; feature: MarketUploadFeature | null }>;
  /** What a recent preflight said of archives, or else a new one. Null for a market that takes none. */
  uploadFeature(meta: MarketMeta, publishProvider?: string, signal?: AbortSignal): Promise<MarketUploadFeature | null>;
}

export function isPartSize(bytes: number): boolean {
  return isWholeNumber(bytes, 1, MARKET_UPLOAD_MAX_PART_BYTES);
}

export function createPreflights({ api, baseURL, t }: MarketService, { get }: Catalogue): Preflights {
  const uploadFeatures = new Map<string, { feature: MarketUploadFeature | null; expiresAt: number }>();
  // The address is read on each call, so an answer from one market is not used for another after a
  // change. The NUL between the fields keeps them from running together.
  const featureKey = ({ id, version }: MarketMeta, provider = '') => [baseURL(), provider, id, version].join('\0');

  function packageUploadFeature(answer: JsonObject): MarketUploadFeature | null {
    const offer = asRecord(asRecord(answer.features).packageUpload);
    const offered =
      offer.format === ARCHIVE_KIND.format &&
      toNumber(offer.archiveVersion) === ARCHIVE_KIND.archiveVersion &&
      offer.manifestLocation === ARCHIVE_KIND.manifestLocation;
    if (!offered) return null;
    // An offer that names no size gets 8 MiB. A size that is named but lies outside 1 byte to 64
    // MiB throws instead of falling back, and then nothing is remembered.
    const partSize = toNumber(offer.partSize ?? MARKET_UPLOAD_PART_BYTES);
    if (isPartSize(partSize)) return { partSize };
    throw new Error(t('web.marketUploadFailed', { error: `invalid partSize (${asText(offer.partSize)})` }));
  }

  const remotePreflight: Preflights['remotePreflight'] = async (meta, publishProvider, signal) => {
    const { id, version, nameZh, nameEn } = meta;
    // A market that cannot be reached fails the next request too, and that failure is reported.
    const listed = await get(id, publishProvider, signal).catch(() => null);
    // A failed lookup counts as not listed, so the mode is then "create".
    const mode = listed?.mine ? 'upgrade' : 'create';
    const body = { id, version, nameZh, nameEn, mode };
    const preflight = unwrapApiData(
      await api('/apps/preflight', { method: 'POST', body, authMode: 'required', publishProvider, signal }),
    );
    const feature = packageUploadFeature(preflight);
    // An offer is kept for 5 minutes, its absence for only 30 seconds, so a market that begins to
    // take archives is noticed sooner.
    const expiresAt = Date.now() + (feature ? MARKET_UPLOAD_FEATURE_TTL_MS : MARKET_UPLOAD_NULL_FEATURE_TTL_MS);
    uploadFeatures.set(featureKey(meta, publishProvider), { feature, expiresAt });
    return { mode, preflight, feature };
  };

  return {
    remotePreflight,
    async uploadFeature(meta, publishProvider, signal) {
      for (const [key, { expiresAt }] of uploadFeatures) if (expiresAt <= Date.now()) uploadFeatures.delete(key);
      const known = uploadFeatures.get(featureKey(meta, publishProvider));
      // The entry is tested, not its feature: a remembered null is an answer too and sends no
      // request.
      return (known ?? (await remotePreflight(meta, publishProvider, signal))).feature;
    },
  };
}
