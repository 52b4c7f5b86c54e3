import { asRecord } from '../../../../src/common/json.ts';
import { host } from './host.ts';
import { desktopOf } from './desktop-bridge.ts';

const desktop = desktopOf(globalThis);

/** A version is a month, or a day with its build; "dev" is neither, and counts as newer than all. */
export const VERSION = desktop?.info.appVersion ?? 'dev';

/** Where a desktop program looks for updates. The domain is reserved, and nothing in a browser asks it. */
const UPSTREAM = 'https://office.ostrel.example';
export const UPDATES = desktop?.info.updates ?? `${UPSTREAM}/updater/current.json`;
export const WHATSNEW = desktop?.info.whatsnew ?? `${UPSTREAM}/updater/whatsnew.json`;

/** YYYYMMDD, with 00 for a month alone. */
export function versionNumber(version: unknown): number | null {
  const match = /^v?(\d{4})\.(\d{2})(?:\.(\d{2})-[\da-f]{6})?/i.exec(String(version));
  return match ? Number(`${match[1]}${match[2]}${match[3] ?? '00'}`) : null;
}

export function compareVersions(a: unknown, b: unknown): -1 | 0 | 1 {
  const [first, second] = [versionNumber(a) ?? Infinity, versionNumber(b) ?? Infinity];
  if (first === second) return 0;
  return first > second ? 1 : -1;
}

/** Whole months since the version's date. */
export function monthsOld(version: unknown = VERSION, now = new Date()): number | null {
  const number = versionNumber(version);
  if (number === null) return null;
  const [year, month, day] = [Math.floor(number / 10_000), Math.floor(number / 100) % 100, number % 100 || 1];
  let months = (now.getFullYear() - year) * 12 + now.getMonth() + 1 - month;
  while (months > 0 && now < new Date(year, month - 1 + months, day)) months -= 1;
  return months;
}

export function isOutdated(version?: unknown, now?: Date): boolean {
  return (monthsOld(version, now) ?? 0) >= 2;
}

export function updateUrl(): string {
  const platform = desktop?.info.edition === 'appstore' ? 'macos_store' : host.platform;
  return `${UPSTREAM}/updater/?from_version=${encodeURIComponent(VERSION)}&current_platform=${platform}`;
}

/** Whether to offer an update, and how strongly, with the notes of the versions since. */
export async function checkUpdate(): Promise<{
  ask: 'dialog' | 'button' | null;
  news: { version: string; text: string }[];
}> {
  const response = await fetch(UPDATES, { cache: 'no-store' });
  if (!response.ok) throw new Error(`updates: HTTP ${response.status}`);
  const offers = asRecord(await response.json());
  const offered = (key: string) => {
    const version = asRecord(offers[key])[host.platform];
    return typeof version === 'string' && compareVersions(version, VERSION) > 0;
  };
  const ask = offered('show-update-dialog') ? 'dialog' : offered('show-update-button') ? 'button' : null;
  return { ask, news: ask ? newsIn(await notes()) : [] };
}

async function notes(): Promise<Record<string, unknown>> {
  try {
    const response = await fetch(WHATSNEW, { cache: 'no-store' });
    return response.ok ? asRecord(await response.json()) : {};
  } catch {
    // The update is worth offering without its notes.
    return {};
  }
}

function newsIn(texts: Record<string, unknown>): { version: string; text: string }[] {
  return Object.entries(texts)
    .flatMap(([version, text]) => (typeof text === 'string' ? [{ version, text }] : []))
    .filter(({ version }) => versionNumber(version) !== null && compareVersions(version, VERSION) > 0)
    .sort((a, b) => compareVersions(b.version, a.version));
}

const PLATFORMS: Record<string, string> = { windows: 'Windows', macos: 'macOS', linux: 'Linux' };

export function editionName(name: string): string {
  if (!desktop) return `${name} Web Edition`;
  const store = desktop.info.edition === 'appstore' ? ' (App Store)' : ' (DMG)';
  return `${name} ${PLATFORMS[host.platform] ?? host.platform} Edition${host.platform === 'macos' ? store : ''}`;
}
