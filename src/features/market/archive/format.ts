// A market archive is a streamed ZIP file: its manifest, the package's files, then the screenshots.
import { PKG_MAX_BYTES } from '../../../common/app-list.ts';
import type { MarketProgress } from '../../../common/market.ts';

export const MARKET_ARCHIVE_FORMAT = 'mivo-zip-v1';
export const MARKET_ARCHIVE_VERSION = 1;
export const MARKET_MANIFEST_PATH = '__ostrel__/manifest.json';
export const SCREENSHOT_DIR = '__screenshots__/';

/** How the format is named to the service. */
export const ARCHIVE_KIND = {
  format: MARKET_ARCHIVE_FORMAT,
  archiveVersion: MARKET_ARCHIVE_VERSION,
  manifestLocation: MARKET_MANIFEST_PATH,
} as const;

export const MARKET_PACKAGE_MAX_BYTES = PKG_MAX_BYTES;
/** The package, and room for the manifest, the screenshots and the headers. */
export const MARKET_ARCHIVE_MAX_BYTES = MARKET_PACKAGE_MAX_BYTES + 512 * 1024 ** 2;
export const MANIFEST_MAX_BYTES = 64 * 1024 ** 2;
export const CENTRAL_DIRECTORY_MAX_BYTES = 128 * 1024 ** 2;

/** A field of all ones says that its value is in a Zip64 record. */
export const ZIP_MAX_16 = 0xffff;
export const ZIP_MAX_32 = 0xffffffff;

export const DATA_DESCRIPTOR = { signature: 0x08074b50, size: 16 };
export const ZIP64_END_RECORD = { signature: 0x06064b50, size: 56 };
export const ZIP64_LOCATOR = { signature: 0x07064b50, size: 20 };

export const UTF8_NAMES = 0x0800;

export interface Watch {
  signal?: AbortSignal;
  onProgress?: (progress: Omit<MarketProgress, 'status' | 'id' | 'version'>) => void;
}

export function zipError(message: string): Error {
  return new Error(`zip: ${message}`);
}

export function isSha256(text: string): boolean {
  return /^[0-9a-f]{64}$/.test(text);
}

/** A number from outside, which may have come as text. Anything else is NaN. */
export function toNumber(value: unknown): number {
  return typeof value === 'number' || (typeof value === 'string' && value.trim() !== '') ? Number(value) : NaN;
}
