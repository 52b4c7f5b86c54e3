/** The apps that ship with the shell. Their ids are reserved. */
export const SYSTEM_OS_IDS: readonly string[] = [
  'chat',
  'sessions',
  'files',
  'tasks',
  'memory',
  'knowledge',
  'notepad',
  'preview',
  'system',
  'settings',
  'mivo',
  'terminal',
];

/** The form of an app's id. Test it before an id from outside enters a path. */
export const SAFE_ID = /^[a-z0-9][a-z0-9._-]{0,63}$/;

/** An installed app as the server reports it. */
export interface AppListEntry {
  /** The runtime id. A market app's is "mivo." and its `marketId`. */
  name: string;
  marketId: string;
  source: 'app' | 'mivo';
  /** Built by the user, and so may be offered to the market. */
  submittable: boolean;
  title: string;
  titleEn: string;
  /** An emoji, or "svg:" and the name of the logo file. */
  icon: string;
  description: string;
  /** The apps that come with the system are described in both languages. */
  descriptionZh?: string;
  /** The size that the manifest suggests for a new window. */
  window?: { width: number; height: number } | null;
  /** The newest change among the front-end files, in milliseconds. */
  mtime: number;
  installedAt: number;
  enabled: boolean;
  dir: string;
  version: string;
  platforms: string[];
  minOstrel: string;
  category: string;
  tags: string[];
  pkgSize: number;
  hasLogo: boolean;
  iconKind: 'svg' | 'emoji';
  logoUrl: string;
  system: boolean;
  dock: boolean;
  singleton: boolean;
  pickChat: boolean;
  desktop: boolean;
  hasService: boolean;
  cssTier: string;
  cssUtils: string;
  serviceMtime: number;
  /** Names this version of the package in URLs, and is itself the credential for them. */
  pkgFp: string;
}

/** The most that an app package may hold. */
export const PKG_MAX_BYTES = 2 * 1024 ** 3;
