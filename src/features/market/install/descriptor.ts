/*
 * Turns the market's loosely shaped answer about an archive into a descriptor whose sizes, hashes
 * and address have been checked. The download and the unpacking rely on these values, so the first
 * unsound one throws before a descriptor exists. On renewal the same checks run again, followed by
 * a comparison with the previous descriptor.
 */
import { asText, isRecord, type JsonObject } from '../../../common/json.ts';
import { isWholeNumber } from '../../../common/numbers.ts';
import { isSha256, MARKET_ARCHIVE_MAX_BYTES, MARKET_PACKAGE_MAX_BYTES, toNumber } from '../archive/format.ts';
import { unwrapApiData } from '../service/answers.ts';

/** Where an archive can be fetched for a while, and what it must turn out to be. */
export interface MarketArchiveDescriptor {
  url: string;
  size: number;
  uncompressedSize: number;
  sha256: string;
  manifestSha256: string;
  /**
   * Text that is empty or not a date parses to NaN, so the download never renews the address ahead
   * of time, only after a failure.
   */
  expiresAt: string;
  version: string;
}

/**
 * A resumed download appends to bytes already on disk, so a change in one of these would mix two
 * archives in one file.
 */
const FIXED_FIELDS = ['size', 'uncompressedSize', 'sha256', 'manifestSha256'] as const;

function ensure(sound: unknown, message: string): asserts sound {
  if (!sound) throw new Error(message);
}

/** A descriptor that renews a `previous` one may move the archive, but must not name another. */
export function normalizeArchiveDescriptor(
  answer: JsonObject,
  baseURL: string,
  previous?: MarketArchiveDescriptor,
): MarketArchiveDescriptor {
  const envelope = unwrapApiData(answer);
  const record = [envelope.archive, envelope.package].find(isRecord) ?? envelope;
  const archive = {
    size: toNumber(record.size),
    uncompressedSize: toNumber(record.uncompressedSize ?? record.expandedSize ?? record.unpackedSize),
    sha256: asText(record.sha256).toLowerCase(),
    manifestSha256: asText(record.manifestSha256).toLowerCase(),
  };
  ensure(isWholeNumber(archive.size, 0, MARKET_ARCHIVE_MAX_BYTES), 'invalid archive size');
  ensure(isWholeNumber(archive.uncompressedSize, 0, MARKET_PACKAGE_MAX_BYTES), 'invalid archive uncompressed size');
  ensure(isSha256(archive.sha256), 'invalid archive sha256');
  ensure(isSha256(archive.manifestSha256), 'invalid archive manifest sha256');
  ensure(
    !previous || FIXED_FIELDS.every((field) => archive[field] === previous[field]),
    're-signed archive metadata changed',
  );

  const given = asText(record.url);
  const url = given ? URL.parse(given, `${baseURL}/`) : null;
  ensure(url?.protocol === 'http:' || url?.protocol === 'https:', 'invalid archive URL');
  const version = asText(envelope.version) || asText(record.version);
  return { ...archive, url: url.href, expiresAt: asText(record.expiresAt), version };
}
