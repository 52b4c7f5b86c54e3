/** The market's categories in the order they are shown. The last is the fallback. */
export const CATEGORIES: readonly string[] = [
  'productivity',
  'tools',
  'dev',
  'entertainment',
  'media',
  'education',
  'life',
  'social',
  'finance',
  'other',
];

export const SCREENSHOT_MAX_BYTES = 2 * 1024 ** 2;
export const SCREENSHOT_MAX_COUNT = 6;

/** What the market is told of an app. It is derived from the front matter each time, and never stored. */
export interface MarketMeta {
  id: string;
  nameZh: string;
  nameEn: string;
  version: string;
  summary: string;
  category: string;
  platforms: string[];
  minOstrel: string;
  deviceTypes: string[];
  changelog: string;
}

/** The fields of the submit form, which win over the front matter. */
export type ListingOverride = Partial<
  Pick<MarketMeta, 'id' | 'nameZh' | 'nameEn' | 'version' | 'category' | 'changelog'>
>;

export interface Screenshot {
  name: string;
  mime: string;
  dataBase64: string;
}

export interface PublishProvider {
  /** Its key in `llm.providers`. */
  id: string;
  label: string;
}

export interface ProviderChoice extends PublishProvider {
  eligible: boolean;
  reason: '' | 'not_kessam' | 'no_key' | 'bad_key';
}

export type PublishMode = 'create' | 'upgrade';

export interface MarketStatus {
  state: 'not_submitted' | 'pending' | 'rejected' | 'listed' | 'upgradable';
  latestVersion: string;
  localVersion: string;
  /** The market takes the app for the caller's own. */
  mine: boolean;
  rejectReason: string;
  pendingVersion?: string;
  rejectedVersion?: string;
}

export interface MarketProgress {
  phase: 'manifest' | 'archive' | 'init' | 'upload' | 'complete' | 'validate' | 'download' | 'verify' | 'install';
  status: 'preparing' | 'uploading' | 'completing' | 'validating' | 'downloading' | 'installing';
  id: string;
  version: string;
  loaded?: number;
  total?: number;
  partNumber?: number;
  totalParts?: number;
  path?: string;
  bytes?: number;
}

export interface InstalledApp {
  id: string;
  version: string;
  dir: string;
  /** How many were installed. */
  files: number;
}

/** The `code` of the abort reason when the user cancels. Only that discards an upload which could be resumed. */
export const MARKET_UPLOAD_CANCELLED = 'MARKET_UPLOAD_CANCELLED';
export const MARKET_INSTALL_CANCELLED = 'MARKET_INSTALL_CANCELLED';
